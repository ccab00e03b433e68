export { VerifyLinkScreen as default } from '../../features/cloud/verify-link-screen';
