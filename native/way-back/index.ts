/*
 * Adds no history entry, and opens places at once.
 */
import type { KeepBackInside, OpenOnceBack } from './api';

export const keepBackInside: KeepBackInside = () => ({ async leave() {}, forget() {} });

export const openOnceBack: OpenOnceBack = (open) => open();
