export { WaitingScreen as default } from '../features/messages/waiting-screen';
