export { ServiceDirectoryScreen as default } from '../../features/services/imported/service-file-screen';
