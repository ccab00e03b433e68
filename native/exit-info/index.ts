/*
 * Looks up the native module, giving null where it is absent.
 */
import { requireOptionalNativeModule } from 'expo';
import type { ExitInfo } from './api';

export const exitInfo: ExitInfo | null = requireOptionalNativeModule<ExitInfo>('AprsExitInfo');
