export { OtaMapScreen as default } from '../features/ota/people/op-map-screen';
