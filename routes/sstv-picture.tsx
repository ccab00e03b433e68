export { SstvPictureScreen as default } from '../features/sstv/gallery/picture-screen';
