export { OtaHostScreen as default } from '../../features/ota/host-screen';
