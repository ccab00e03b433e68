/*
 * Turns a stored delay of unknown type into a whole number from 10 to 100, and into a text that
 * gives it in milliseconds.
 */
import { t } from '../../foundation/locale/language';
import { integerWithin } from '../../foundation/state/stored-values';

// Transmit delays are in units of 10 ms, as a TNC takes them.
const MIN_TX_DELAY = 10;
const MAX_TX_DELAY = 100;
export const TNC_TX_DELAY = 30;
export const AUDIO_TX_DELAY = 50;
const DEFAULT_TX_DELAY = 50;
export const TX_DELAY_CHOICES = [20, 30, 50, 70, 100] as const;

export function normalizeTxDelay(value: unknown): number {
  return integerWithin(value, MIN_TX_DELAY, MAX_TX_DELAY, DEFAULT_TX_DELAY);
}

export function describeTxDelay(value: unknown): string {
  // Normalized before the conversion, so a stored 250 is shown as 1000.
  return t('channel.txDelay.value', { ms: normalizeTxDelay(value) * 10 });
}
