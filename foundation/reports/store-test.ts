import { appFacts } from '../../native/app-facts';
import { appDistribution, type Distribution } from '../distribution';

/** Where an app store runs the app to try it out: such an install is nobody's station. */
type StoreTest = 'test-lab' | 'sandbox';

export function appStoreTest(): StoreTest | null {
  return storeTestOf(storeTestEnvironment(), appFacts.platform, appDistribution());
}

/** What the platform says by itself. */
export function storeTestEnvironment(): string | null {
  try {
    const said: unknown = appFacts.storeTest();
    return typeof said === 'string' ? said : null;
  } catch {
    return null;
  }
}

export function storeTestOf(said: string | null, platform: string, distribution: Distribution): StoreTest | null {
  if (platform === 'android' && said === 'test-lab') return 'test-lab';
  if (platform === 'ios' && said === 'sandbox' && distribution === 'store') return 'sandbox';
  return null;
}
