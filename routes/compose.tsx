export { ComposeScreen as default } from '../features/messages/new/compose-screen';
