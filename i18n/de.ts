import type { MessageCatalog } from './catalog';

export const de: MessageCatalog = {};
