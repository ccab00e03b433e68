/*
 * Plays each kind of feedback through Expo's optional haptics module. The first call of available
 * or play looks for the module, and both go by that answer from then on.
 */
import { requireOptionalNativeModule } from 'expo';
import type { HapticKind, Haptics } from './api';

interface HapticsModule {
  impactAsync?(style: 'light' | 'medium'): Promise<void>;
  notificationAsync?(type: 'success' | 'warning'): Promise<void>;
  selectionAsync?(): Promise<void>;
}

const FEEDBACK: Readonly<Record<HapticKind, (module: HapticsModule) => Promise<void> | undefined>> = {
  tap: (module) => module.impactAsync?.('light'),
  success: (module) => module.notificationAsync?.('success'),
  warning: (module) => module.notificationAsync?.('warning'),
  select: (module) => module.selectionAsync?.(),
  hold: (module) => module.impactAsync?.('medium'),
};

/** Looked for once; a module that lacks an operation counts as none. */
let found: HapticsModule | null | undefined;

function hapticsModule(): HapticsModule | null {
  // Undefined means not looked for yet, null looked for in vain, so a missing module isn't
  // searched for again.
  if (found === undefined) {
    const module = requireOptionalNativeModule<HapticsModule>('ExpoHaptics');
    found = module?.impactAsync && module.notificationAsync && module.selectionAsync ? module : null;
  }
  return found;
}

export const haptics: Haptics = {
  available: () => hapticsModule() !== null,
  play: async (kind) => {
    const module = hapticsModule();
    // Without a module this completes and does nothing; an error of the module reaches the caller.
    if (module) await FEEDBACK[kind](module);
  },
};
