export { IgateScreen as default } from '../features/igate/igate-screen';
