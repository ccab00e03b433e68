import type { MessageCatalog } from './catalog';

export const fr: MessageCatalog = {};
