import type { MessageCatalog } from './catalog';

export const it: MessageCatalog = {};
