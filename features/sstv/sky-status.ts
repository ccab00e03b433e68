import type { IssPass, SkyDirection } from '../iss/passes/iss-pass';

export type SkyStatus =
  /** The orbit or the observer's place are still missing. */
  | { readonly kind: 'waiting' }
  | { readonly kind: 'none' }
  | { readonly kind: 'next'; readonly pass: IssPass }
  | ({ readonly kind: 'up'; readonly rising: boolean; readonly leftMs: number } & SkyDirection);

/** The pass that was asked for, or the one that is under way or comes next. */
export function passToShow(passes: readonly IssPass[], now: number, picked: IssPass | null): IssPass | null {
  const next = passes.toSorted((a, b) => a.riseAt - b.riseAt).find(({ setAt }) => setAt >= now);
  return picked ?? next ?? null;
}

/** `look` is where the station stands now; `ready` tells whether that can be known. */
export function skyStatus(pass: IssPass | null, look: SkyDirection | null, now: number, ready: boolean): SkyStatus {
  if (!ready) return { kind: 'waiting' };
  if (!pass) return { kind: 'none' };
  if (!look || look.elevation <= 0 || now < pass.riseAt || now > pass.setAt) {
    return now < pass.riseAt ? { kind: 'next', pass } : { kind: 'none' };
  }
  const { elevation, azimuth } = look;
  return { kind: 'up', elevation, azimuth, rising: now < pass.maxAt, leftMs: pass.setAt - now };
}
