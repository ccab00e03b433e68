export { PacketComposerScreen as default } from '../../features/composer/composer-screen';
