export { IssPassesScreen as default } from '../features/iss/passes/iss-passes-screen';
