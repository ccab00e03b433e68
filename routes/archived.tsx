export { ArchivedScreen as default } from '../features/messages/list/archived-screen';
