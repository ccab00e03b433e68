import type { MessageCatalog } from './catalog';

export const tr: MessageCatalog = {};
