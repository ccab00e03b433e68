import type { MessageCatalog } from './catalog';

export const ms: MessageCatalog = {};
