export { ChannelScreen as default } from '../../../features/radio/channel-screen';
