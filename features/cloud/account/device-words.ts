/*
 * Turns a device into words for the user: its own name if it has one, else a word for its
 * platform.
 */
import type { AccountDevice } from '../../../engine/features/cloud';
import { computerOsName } from '../../../foundation/desktop';
import type { Translate } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';

/**
 * Keys are lower case to match the lowered platform. Computer systems are absent because
 * `computerOsName` is asked first.
 */
const PLATFORM_WORDS: ReadonlyMap<string, MessageKey> = new Map([
  ['android', 'devices.platform.android'],
  ['ios', 'devices.platform.ios'],
  ['web', 'devices.platform.web'],
]);

export function platformWord({ platform }: Pick<AccountDevice, 'platform'>, t: Translate): string {
  const system = platform.toLowerCase();
  return computerOsName(system) ?? t(PLATFORM_WORDS.get(system) ?? 'devices.platform.other');
}

/**
 * `||` rather than `??`, so an empty name gives way to the platform as well.
 */
export function deviceLabel(device: AccountDevice, t: Translate): string {
  return device.name || platformWord(device, t);
}
