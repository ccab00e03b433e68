export { AccountScreen as default } from '../../features/cloud/account/account-screen';
