export { carModule } from './index.web';
