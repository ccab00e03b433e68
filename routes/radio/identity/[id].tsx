export { IdentityEditorScreen as default } from '../../../features/messages/identity-editor-screen';
