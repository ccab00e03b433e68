export { MessageGroupScreen as default } from '../../../features/messages/message-group-screen';
