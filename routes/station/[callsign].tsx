export { StationScreen as default } from '../../features/stations/page/station-page';
