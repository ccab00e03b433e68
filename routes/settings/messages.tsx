export { MessagesSettingsScreen as default } from '../../features/messages/settings/messages-settings-screen';
