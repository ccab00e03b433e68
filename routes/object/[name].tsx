export { ObjectScreen as default } from '../../features/stations/page/object-screen';
