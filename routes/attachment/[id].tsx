export { AttachmentScreen as default } from '../../features/messages/conversation/attachment-screen';
