import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { useT } from '../foundation/locale/i18n-provider';
import { pageTitle } from '../native/page-title';

/** Tells those who don't see it which screen has come. Draws nothing. */
export function ScreenTitle(): null {
  const path = usePathname();
  const t = useT();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another path is another screen
  useEffect(() => pageTitle.followScreen(), [path]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another language draws the same screen with another heading
  useEffect(() => pageTitle.renameScreen(), [t]);
  return null;
}
