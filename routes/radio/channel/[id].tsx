export { ChannelScreen as default } from '../../../features/radio/channel/channel-screen';
