import type { PageKeys } from './api';

/** Phones have buttons for what a page has keys for as well. */
export const pageKeys: PageKeys = { watch: () => () => {} };
