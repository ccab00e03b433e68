export { RepeatScreen as default } from '../features/services/bots/repeat-screen';
