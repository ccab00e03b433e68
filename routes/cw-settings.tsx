export { CwSettingsScreen as default } from '../features/cw/cw-settings-screen';
