export { SstvEditScreen as default } from '../features/sstv/editor/editor-screen';
