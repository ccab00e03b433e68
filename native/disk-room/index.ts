/*
 * Null instead of a function, so callers check before they call.
 */
import type { DiskRoom } from './api';

export const diskRoom: DiskRoom = null;
