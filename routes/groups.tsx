export { GroupsScreen as default } from '../features/nets/groups-screen';
