import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { noteApp } from '../foundation/logs/app-log';
import { type FeatureFlag, type FeatureFlags, useFeatureFlags } from '../foundation/remote/feature-flags';
import { goBack } from '../ui/back-button';

/** The screens of a feature: its path itself, "-" and a word after it, or what lies below it. */
const SCREENS: readonly (readonly [FeatureFlag, RegExp])[] = [
  ['sstv', /^\/sstv(?:$|-|\/)/],
  ['cw', /^\/cw(?:$|-|\/)/],
  ['packet', /^\/packet-terminal(?:$|-|\/)/],
  ['files', /^\/files(?:$|-|\/)/],
];

/** Closes the screens of a feature that was switched off, one after the other. */
export function FeatureFlagGuard(): null {
  const flags = useFeatureFlags();
  const path = usePathname();
  useEffect(() => {
    const flag = flagThatCloses(path, flags);
    if (!flag) return;
    noteApp('flags', `closed ${path}: ${flag} is off`);
    goBack();
  }, [flags, path]);
  return null;
}

function flagThatCloses(path: string, flags: FeatureFlags): FeatureFlag | null {
  return SCREENS.find(([flag, screens]) => !flags[flag] && screens.test(path))?.[0] ?? null;
}
