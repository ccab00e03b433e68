export { ThreadListScreen as default } from '../../features/messages/list/thread-list-screen';
