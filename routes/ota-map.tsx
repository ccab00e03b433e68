export { OtaMapScreen as default } from '../features/map/op-map-screen';
