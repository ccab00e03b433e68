export { NetScreen as default } from '../../features/nets/room-screen';
