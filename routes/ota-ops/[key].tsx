export { OtaOpScreen as default } from '../../features/ota/op-screen';
