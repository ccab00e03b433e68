export { OtaHostScreen as default } from '../../features/ota/chasing/host-screen';
