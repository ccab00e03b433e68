export { AprsThursdaySettingsScreen as default } from '../../features/nets/thursday-settings-screen';
