export { GridScreen as default } from '../features/grid/grid-screen';
