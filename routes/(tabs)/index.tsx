export { ThreadListScreen as default } from '../../features/messages/thread-list-screen';
