export { AccountScreen as default } from '../../features/cloud/account-screen';
