export { OtaMapScreen as default } from '../features/ota/op-map-screen';
