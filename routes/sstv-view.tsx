export { SstvViewScreen as default } from '../features/sstv/gallery/picture-view-screen';
