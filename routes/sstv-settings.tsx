export { SstvSettingsScreen as default } from '../features/sstv/sstv-settings-screen';
