export { SstvPictureScreen as default } from '../features/sstv/picture-screen';
