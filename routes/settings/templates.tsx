export { MessageTemplatesScreen as default } from '../../features/messages/settings/templates-screen';
