export { NetPage as default } from '../../features/nets/net-page';
