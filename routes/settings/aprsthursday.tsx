export { AprsThursdaySettingsScreen as default } from '../../features/nets/reminders/thursday-settings-screen';
