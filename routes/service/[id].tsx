export { ServiceScreen as default } from '../../features/services/service-screen';
