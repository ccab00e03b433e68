import { router, useFocusEffect } from 'expo-router';
import { useCallback } from 'react';

/** In place of a screen that isn't there: an address that was mistyped, or is of another version. */
export function LeadHome(): null {
  useFocusEffect(useCallback(leadHome, []));
  return null;
}

/** Closes what lies over the tabs. To put home in the screen's place would open them a second time. */
function leadHome(): void {
  router.dismissTo('/');
}
