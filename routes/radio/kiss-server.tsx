export { KissServerScreen as default } from '../../features/kiss-server/kiss-server-screen';
