export { PacketEditorScreen as default } from '../../features/composer/packet-editor-screen';
