/*
 * Answers at once that all is fine, without testing anything.
 */
import type { BrowserCheck } from './api';

const app: BrowserCheck = {
  checkBrowser: async () => ({ state: 'fine' }),
  onAppleMobile: () => false,
};

export const { checkBrowser, onAppleMobile } = app;
