export { PacketInspectorScreen as default } from '../../features/packet-inspector/packet-inspector-screen';
