export { NetsScreen as default } from '../../features/nets/nets-screen';
