export { SyncChoicesScreen as default } from '../../features/cloud/sync-choices-screen';
