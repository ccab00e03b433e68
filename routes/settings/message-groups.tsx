export { MessageGroupsScreen as default } from '../../features/messages/message-groups-screen';
