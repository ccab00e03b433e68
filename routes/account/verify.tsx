export { VerifyLinkScreen as default } from '../../features/cloud/sign-in/verify-link-screen';
