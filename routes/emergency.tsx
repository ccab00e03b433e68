export { EmergencyScreen as default } from '../features/beacon/emergency-screen';
