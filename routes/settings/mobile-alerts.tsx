export { MobileAlertsSettingsScreen as default } from '../../features/stations/mobile-alert-settings';
