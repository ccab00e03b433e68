import { linkModules } from '../../native/link-modules';
import type { AudioModemModule } from '../../native/link-modules/api';
import type { Unsubscribe } from '../listener-set';

/** The phone's module for everything that is sound: packets, pictures and Morse code. Null on every other platform. */
export const phoneModem = linkModules.audioModem;

/** The sound comes from wherever the module finds it best. */
export const ANY_SOURCE = -1;

// The module that came with the app may be older than this script, so every ability is asked for by its function.

export function phoneModemHas(operation: keyof AudioModemModule): boolean {
  return typeof phoneModem?.[operation] === 'function';
}

export function phoneModemWith<Operation extends keyof AudioModemModule>(
  operation: Operation,
  missing: string,
): AudioModemModule & Required<Pick<AudioModemModule, Operation>> {
  if (!phoneModem || !phoneModemHas(operation)) throw new Error(missing);
  return phoneModem as AudioModemModule & Required<Pick<AudioModemModule, Operation>>;
}

/** Ends all of them at once. */
export function together(subscriptions: readonly { remove(): void }[]): Unsubscribe {
  return () => {
    for (const subscription of subscriptions) subscription.remove();
  };
}
