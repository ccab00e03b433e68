export { MessageDetailScreen as default } from '../../features/messages/detail/message-detail-page';
