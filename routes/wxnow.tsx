export { WxnowScreen as default } from '../features/services/bots/wxnow-screen';
