export { ArchivedScreen as default } from '../features/messages/archived-screen';
