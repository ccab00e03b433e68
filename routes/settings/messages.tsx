export { MessagesSettingsScreen as default } from '../../features/messages/messages-settings-screen';
