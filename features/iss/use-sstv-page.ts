import { useFeatureFlags } from '../../foundation/feature-flags';
import { isBuilt } from '../../ui/navigation/unbuilt';

/** Whether pictures from the station can be received here. */
export function useSstvPage(): boolean {
  return useFeatureFlags().sstv && isBuilt('/sstv');
}
