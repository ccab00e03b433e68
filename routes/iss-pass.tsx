export { IssPassScreen as default } from '../features/iss/passes/iss-pass-screen';
