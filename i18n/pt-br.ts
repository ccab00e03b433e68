import type { MessageCatalog } from './catalog';

export const ptBR: MessageCatalog = {};
