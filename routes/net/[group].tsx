export { NetScreen as default } from '../../features/nets/room/room-screen';
