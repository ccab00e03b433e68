import type { MessageCatalog } from './catalog';

export const ja: MessageCatalog = {};
