/*
 * Turns the screen through the phone's orientation module, which is looked up on first use and
 * remembered. Where it is missing, available() is false and lock() resolves without doing
 * anything.
 */
import { requireOptionalNativeModule } from 'expo';
import type { ScreenOrientation } from './api';

interface OrientationModule {
  lockAsync?(lock: number): Promise<void>;
}

/** The package's own numbers; importing it fails where the app was built without it. */
const LOCKS = { auto: 0, portrait: 3, landscape: 5 } as const;

/**
 * Undefined until the first look, null once the module proved missing.
 */
let found: OrientationModule | null | undefined;

function orientationModule(): OrientationModule | null {
  if (found === undefined) {
    const module = requireOptionalNativeModule<OrientationModule>('ExpoScreenOrientation');
    found = module?.lockAsync ? module : null;
  }
  return found;
}

export const screenOrientation: ScreenOrientation = {
  available: () => orientationModule() !== null,
  lock: async (choice) => {
    await orientationModule()?.lockAsync?.(LOCKS[choice]);
  },
};
