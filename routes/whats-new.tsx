export { WhatsNewScreen as default } from '../features/whats-new/whats-new-screen';
