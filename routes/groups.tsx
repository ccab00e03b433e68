export { GroupsScreen as default } from '../features/nets/groups/groups-screen';
