export { FirstBackupScreen as default } from '../../features/backup/backup-screen';
