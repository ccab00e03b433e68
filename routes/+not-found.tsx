export { LeadHome as default } from '../ui/navigation/lead-home';
