export { CwScreen as default } from '../features/cw/cw-screen';
