import { Published } from '../../seam/service';
import { useSnapshot } from '../../seam/use-snapshot';

/** How the sky panel shows while the SSTV screen is open; null leaves it to the setting. */
type SkyVisit = 'full' | 'strip' | null;

const visit = new Published<SkyVisit>(null);

export const setSkyVisit = (next: SkyVisit): void => visit.set(next);

export function useSkyVisit(): SkyVisit {
  return useSnapshot(visit);
}

export function skyShownMode(visit: SkyVisit, setting: boolean): 'full' | 'strip' | 'closed' {
  return visit ?? (setting ? 'full' : 'closed');
}
