import type { GuardTranslatedPage } from './api';
import { guardMovedNodes, pageIsTranslated } from './moved-nodes';

/**
 * Guards the page's nodes, and looks up at each report, not once at the start, whether the page is
 * translated.
 */
export const guardTranslatedPage: GuardTranslatedPage = (report) => {
  if (typeof document === 'undefined' || typeof Node === 'undefined') return;
  guardMovedNodes(Node, (operation) => report(operation, pageIsTranslated(document.documentElement)));
};
