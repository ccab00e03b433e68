export { ServiceFileScreen as default } from '../../features/services/service-file-screen';
