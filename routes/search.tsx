export { SearchScreen as default } from '../features/messages/search-screen';
