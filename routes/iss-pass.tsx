export { IssPassScreen as default } from '../features/iss/iss-pass-screen';
