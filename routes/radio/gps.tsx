export { GpsReceiverScreen as default } from '../../features/location/gps-receiver-screen';
