export { DisplaySettingsScreen as default } from '../../features/settings/display-settings-screen';
