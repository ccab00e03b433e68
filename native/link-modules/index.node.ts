export { linkModules } from './index.web';
