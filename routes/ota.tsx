export { OtaScreen as default } from '../features/ota/ota-screen';
