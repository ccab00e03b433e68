export { SstvEditScreen as default } from '../features/sstv/editor-screen';
