export { StationQueriesScreen as default } from '../../features/messages/station-queries-screen';
