/*
 * Looks the car module up once at import; null without it.
 */
import { requireOptionalNativeModule } from 'expo';
import type { CarModule } from './api';

export const carModule: CarModule | null = requireOptionalNativeModule<CarModule>('AprsCar');
