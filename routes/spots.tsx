export { SpotsScreen as default } from '../features/ota/spots/spots-screen';
