/*
 * Shows a settings button that opens a sheet of links to the message settings pages, and shows
 * nothing once the general settings place is no longer in the set of unbuilt ones. Whether the
 * sheet is open is the only state; choosing an entry pushes its route.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { useT } from '../../foundation/i18n-provider';
import { ActionSheet, IconSettings, Touchable } from '../../ui';
import { UNBUILT_PLACES } from '../../ui/navigation/unbuilt';

/**
 * The const assertion keeps each label and route as a literal type, so a mistyped one can be
 * caught where it is translated or pushed.
 */
const PAGES = [
  { label: 'settings.messagesRow', href: '/settings/messages' },
  { label: 'settings.templates', href: '/settings/templates' },
  { label: 'settings.blocked', href: '/settings/blocked' },
  { label: 'settings.stationQueries', href: '/settings/queries' },
] as const;

/** Leads to the settings that concern messages for as long as the list of all settings isn't built. */
export function MessageSettingsMenu() {
  const t = useT();
  const router = useRouter();
  const [open, setOpen] = useState(false);
  // Stands below the hooks, since React needs them called in the same order on every render.
  if (!UNBUILT_PLACES.has('settings')) return null;
  return (
    <>
      <Touchable
        role="button"
        aria-label={t('settings.title')}
        aria-expanded={open}
        hitSlop={10}
        scaleTo={0.9}
        onPress={() => setOpen(true)}
      >
        <IconSettings size={20} />
      </Touchable>
      <ActionSheet
        visible={open}
        title={t('settings.title')}
        actions={PAGES.map(({ label, href }) => ({ label: t(label), onPress: () => router.push(href) }))}
        onClose={() => setOpen(false)}
      />
    </>
  );
}
