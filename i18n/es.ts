import type { MessageCatalog } from './catalog';

export const es: MessageCatalog = {};
