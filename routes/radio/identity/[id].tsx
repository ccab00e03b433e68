export { IdentityEditorScreen as default } from '../../../features/messages/settings/identity-editor-screen';
