export { PacketTerminalScreen as default } from '../features/packet-terminal/packet-terminal-screen';
