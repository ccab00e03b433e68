export { backgroundPlatform } from './index.web';
