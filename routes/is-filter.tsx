export { IsFilterScreen as default } from '../features/radio/channel/is-filter-screen';
