export { PacketLogScreen as default } from '../../features/packets/log/packet-log-screen';
