export { SearchScreen as default } from '../features/messages/list/search-screen';
