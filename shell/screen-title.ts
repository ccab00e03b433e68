import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { pageTitle } from '../native/page-title';

/** Tells those who don't see it which screen has come. Draws nothing. */
export function ScreenTitle(): null {
  const path = usePathname();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another path is another screen
  useEffect(() => pageTitle.followScreen(), [path]);
  return null;
}
