/*
 * Null on phones, where no site serves the app's page.
 */
import type { ServedPage } from './api';

export const servedPage: ServedPage | null = null;
