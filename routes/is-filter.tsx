export { IsFilterScreen as default } from '../features/radio/is-filter-screen';
