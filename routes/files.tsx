export { FilesScreen as default } from '../features/radio-files/files-screen';
