export { MobileAlertsScreen as default } from '../features/stations/mobiles/mobiles-screen';
