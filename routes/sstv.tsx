export { SstvScreen as default } from '../features/sstv/sstv-screen';
