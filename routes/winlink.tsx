export { WinlinkScreen as default } from '../features/winlink/winlink-screen';
