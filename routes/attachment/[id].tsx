export { AttachmentScreen as default } from '../../features/messages/attachment-screen';
