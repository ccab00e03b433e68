export { BackgroundScreen as default } from '../../features/settings/background-screen';
