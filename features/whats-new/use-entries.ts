import { useMemo } from 'react';
import { useFeatureFlags } from '../../foundation/remote/feature-flags';
import { WHATS_NEW, type WhatsNewEntry } from './entries';
import { entriesFor, platformsOf } from './selection';

/** The release notes that apply to this copy of the app. */
export function useWhatsNewEntries(): readonly WhatsNewEntry[] {
  const flags = useFeatureFlags();
  return useMemo(() => entriesFor(WHATS_NEW, platformsOf(), flags), [flags]);
}
