export { WorldStationScreen as default } from '../../features/stations/page/world-station-screen';
