export { EmergencyScreen as default } from '../features/emergency/emergency-screen';
