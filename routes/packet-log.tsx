export { PacketLogStacked as default } from '../features/packets/packets-screen';
