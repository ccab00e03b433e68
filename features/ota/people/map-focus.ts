import { timeOfDay } from '../../../foundation/time/timing';
import { Published } from '../../../seam/service';
import { useSnapshot } from '../../../seam/use-snapshot';
import type { OtaPerson } from './placed-people';

/** The people whom a screen hands to the map. */
export interface OtaMapFocus {
  readonly token: string;
  readonly title: string;
  readonly people: readonly OtaPerson[];
  readonly preferGrid: boolean;
}

/** The one focus of this window. A map that still holds the token of an older one shows everybody. */
const focus = new Published<OtaMapFocus | null>(null);

/** Answers the token that the map's route takes as its parameter "ota". */
export function openOtaMapFocus(
  title: string,
  people: readonly OtaPerson[],
  { preferGrid = false }: { readonly preferGrid?: boolean } = {},
): string {
  const token = timeOfDay().toString(36) + Math.random().toString(36).slice(2, 6).padEnd(4, '0');
  focus.set({ token, title, people, preferGrid });
  return token;
}

/** Says who is on the op by now, where the map still shows it. */
export function refreshOtaMapFocus(token: string, people: readonly OtaPerson[]): void {
  focus.update((shown) => (shown?.token === token ? { ...shown, people } : shown));
}

export function clearOtaMapFocus(): void {
  focus.set(null);
}

export function useOtaMapFocus(token: string | null | undefined): OtaMapFocus | null {
  const shown = useSnapshot(focus);
  return shown?.token === token ? shown : null;
}
