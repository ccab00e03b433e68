export { ServiceDirectoryScreen as default } from '../../features/services/service-file-screen';
