export { ObjectScreen as default } from '../../features/stations/object-screen';
