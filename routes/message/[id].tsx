export { MessageDetailScreen as default } from '../../features/messages/message-detail-page';
