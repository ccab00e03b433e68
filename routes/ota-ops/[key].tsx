export { OtaOpScreen as default } from '../../features/ota/record/op-screen';
