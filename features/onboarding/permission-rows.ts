/*
 * Chooses the texts that explain the coming permission questions. The platform, the desktop host
 * and the radio answer decide which rows there are and how they are worded; the number of rows
 * then picks the sentence above them.
 */
import { trayMessageKey } from '../../foundation/desktop';
import type { MessageKey } from '../../i18n/catalog';
import type { AppFacts } from '../../native/app-facts/api';

interface PermissionRow {
  readonly name: MessageKey;
  readonly reason: MessageKey;
}

export interface Asked {
  readonly platform: AppFacts['platform'];
  /** In a window of the desktop host. */
  readonly desktop: boolean;
  /** A Bluetooth radio may have to be found. */
  readonly nearby: boolean;
}

type Place = 'Web' | 'Desktop' | '';

/** What the system will ask, and why, in the order in which it does. */
export function permissionRows({ platform, desktop, nearby }: Asked): readonly PermissionRow[] {
  // Desktop is tested first, so its wording wins whatever platform is reported. The empty string
  // selects the key without a suffix.
  const place: Place = desktop ? 'Desktop' : platform === 'web' ? 'Web' : '';
  const rows: readonly (PermissionRow | false)[] = [
    { name: 'onboarding.permissions.location', reason: `onboarding.permissions.locationWhy${place}` },
    {
      name: 'onboarding.permissions.notifications',
      reason: desktop
        ? trayMessageKey('onboarding.permissions.notificationsWhyDesktop')
        : `onboarding.permissions.notificationsWhy${place}`,
    },
    nearby &&
      platform !== 'web' && {
        name: 'onboarding.permissions.nearby',
        reason: platform === 'ios' ? 'onboarding.permissions.nearbyWhyIos' : 'onboarding.permissions.nearbyWhy',
      },
    platform === 'android' && {
      name: 'onboarding.permissions.background',
      reason: 'onboarding.permissions.backgroundWhy',
    },
  ];
  // Rows that don't apply are false until here; the filter also narrows the type.
  return rows.filter((row) => row !== false);
}

export function permissionsSentence(count: number, desktop: boolean): MessageKey {
  if (desktop) return 'onboarding.permissions.bodyDesktop';
  // Android with nearby devices has four rows. Android without them and iOS with them have three,
  // the web two.
  if (count >= 4) return 'onboarding.permissions.body';
  if (count === 3) return 'onboarding.permissions.bodyIos';
  return 'onboarding.permissions.bodyWeb';
}
