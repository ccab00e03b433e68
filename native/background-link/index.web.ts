/*
 * Null stands for having no such service, so callers check first.
 */
import type { BackgroundPlatform } from './api';

export const backgroundPlatform: BackgroundPlatform | null = null;
