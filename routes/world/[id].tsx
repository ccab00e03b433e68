export { WorldStationScreen as default } from '../../features/world/world-station-screen';
