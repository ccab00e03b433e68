export { ThreadScreen as default } from '../../features/messages/conversation/thread-screen';
