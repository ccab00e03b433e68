export { FileViewScreen as default } from '../features/radio-files/file-view-screen';
