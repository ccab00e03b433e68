import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { scrubRoute, trackScreen } from '../foundation/reports/analytics';
import { setCrashScreen } from '../foundation/reports/crash-reports';
import { rememberProcessState } from '../foundation/reports/exit-reports';

/** Tells the reports which screen is open, by its kind and never by whose it is. Draws nothing. */
export function ScreenReports(): null {
  const path = usePathname();
  useEffect(() => {
    // The first run counts its own steps.
    if (!path.startsWith('/onboarding')) trackScreen(path);
    const screen = scrubRoute(path).path;
    setCrashScreen(screen);
    rememberProcessState(screen);
  }, [path]);
  return null;
}
