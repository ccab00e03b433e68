import type { AprsLocationModule, PlatformLocation } from './api';

/** A computer doesn't know where it is. */
export const platformLocation: PlatformLocation | null = null;
export const aprsLocation: AprsLocationModule | null = null;
