export { OtaSettingsScreen as default } from '../../features/ota/ota-settings-screen';
