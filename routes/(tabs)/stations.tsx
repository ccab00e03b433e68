export { StationsScreen as default } from '../../features/stations/list/stations-screen';
