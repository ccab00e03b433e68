export { AttachmentScreen as default } from '../../features/messages/bubbles/attachment-screen';
