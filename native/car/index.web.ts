/*
 * There is no car display here, so callers must expect null.
 */
import type { CarModule } from './api';

export const carModule: CarModule | null = null;
