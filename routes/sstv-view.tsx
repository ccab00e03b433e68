export { SstvViewScreen as default } from '../features/sstv/picture-view-screen';
