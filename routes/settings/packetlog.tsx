export { PacketLogScreen as default } from '../../features/packets/packet-log-screen';
