/*
 * Tells in words where the app stands with its updates, and lets the user act on it. The offer's
 * snapshot decides between two forms: with a release there are its notes, progress and update
 * button, and without one there is a button that asks now. An answer to that question comes back
 * through the same snapshot.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { API_BASE_URL } from '../../../foundation/build-settings';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useSnapshot } from '../../../seam/use-snapshot';
import { SectionHeading, useShared, useTheme, WideButton } from '../../../ui';
import type { Sideload } from './sideload';
import { Status, UpdateButton } from './sideload-pieces';

/** The build that is offered, or whether there is one. */
export function SideloadAboutSection({ sideload }: { readonly sideload: Sideload }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { release, outcome, checkedAt } = useSnapshot(sideload.offers.offer);
  // Covers only a check begun with this button; the scheduled ones don't make it busy.
  const [asking, setAsking] = useState(false);

  // A failed check resolves to false instead of rejecting, so the flag is cleared then as well.
  // The result is ignored here because the headline follows the offer.
  async function ask() {
    setAsking(true);
    await sideload.offers.checkForApk();
    setAsking(false);
  }

  // The release comes before the outcome, since a failed check keeps an earlier offer: with 2.5 on
  // offer and the outcome 'failed', the headline still names 2.5. The address is parsed only for
  // the failure text, which names the host that was asked.
  const headline = release
    ? t('sideload.about.offered', { version: release.version })
    : outcome === 'failed'
      ? t('sideload.about.failed', { host: new URL(API_BASE_URL).host })
      : t(outcome === 'current' ? 'sideload.about.current' : 'sideload.about.never');
  return (
    <>
      <SectionHeading label={t('sideload.about.heading')} />
      <View style={shared.block}>
        <Text style={type.bodyStrong}>{headline}</Text>
        {release && release.notes !== '' && <Text style={type.caption}>{release.notes}</Text>}
        {checkedAt !== null && (
          <Text style={type.data}>{t('sideload.about.checked', { age: relativeAgePhrase(checkedAt) })}</Text>
        )}
        {release && <Status sideload={sideload} release={release} />}
        {release ? (
          <UpdateButton sideload={sideload} release={release} />
        ) : (
          <WideButton label={t('sideload.about.check')} busy={asking} onPress={() => void ask()} />
        )}
      </View>
    </>
  );
}
