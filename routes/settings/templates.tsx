export { MessageTemplatesScreen as default } from '../../features/messages/templates-screen';
