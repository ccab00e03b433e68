/*
 * Node.js gets null here, so callers must check before use.
 */
import type { ExitInfo } from './api';

export const exitInfo: ExitInfo | null = null;
