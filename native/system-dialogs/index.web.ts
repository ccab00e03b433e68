import type { SystemDialogs } from './api';

/** A page's alerts stop all its scripts, and with them a station that runs in it. The app draws its own. */
export const systemDialogs: SystemDialogs | null = null;
