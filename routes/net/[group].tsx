export { NetMessagesScreen as default } from '../../features/messages/conversation-screen';
