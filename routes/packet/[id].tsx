export { PacketInspectorScreen as default } from '../../features/packets/packet-inspector-screen';
