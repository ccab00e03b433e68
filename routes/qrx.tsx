export { QrxScreen as default } from '../features/services/bots/qrx-screen';
