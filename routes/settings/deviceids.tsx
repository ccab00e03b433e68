export { DeviceIdsScreen as default } from '../../features/stations/device-ids-screen';
