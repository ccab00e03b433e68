export { NO_SCRIPT_UPDATES as scriptUpdates } from './none';
