export { WhoisScreen as default } from '../features/services/bots/whois-screen';
