export { GpsReceiverScreen as default } from '../../features/radio/gps-receiver-screen';
