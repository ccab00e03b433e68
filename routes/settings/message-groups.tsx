export { MessageGroupsScreen as default } from '../../features/messages/settings/message-groups-screen';
