export { BlockedScreen as default } from '../../features/messages/blocked-screen';
