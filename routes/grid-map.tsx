export { GridMapScreen as default } from '../features/grid/grid-map-screen';
