export { SyncChoicesScreen as default } from '../../features/cloud/sync/sync-choices-screen';
