export { BlockedScreen as default } from '../../features/messages/settings/blocked-screen';
