export { StationQueriesScreen as default } from '../../features/messages/settings/station-queries-screen';
