export { PacketsTab as default } from '../../features/packets/packets-screen';
