export { IssScreen as default } from '../features/iss/iss-screen';
