export { MobileAlertsSettingsScreen as default } from '../../features/stations/mobiles/mobile-alert-settings';
