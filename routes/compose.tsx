export { ComposeScreen as default } from '../features/messages/compose-screen';
