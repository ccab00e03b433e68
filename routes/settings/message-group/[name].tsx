export { MessageGroupScreen as default } from '../../../features/messages/settings/message-group-screen';
