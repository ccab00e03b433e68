export { WaitingScreen as default } from '../features/messages/list/waiting-screen';
