export { IssPassesScreen as default } from '../features/iss/iss-passes-screen';
