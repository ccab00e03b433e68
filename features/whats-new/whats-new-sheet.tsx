/*
 * Brings up a sheet with the unseen release notes and records them as seen when it closes. What is
 * pending follows from the station's seen ids, the engine's state and the entries that apply here;
 * once due, a timer copies them into the sheet's own list. Closing hands their ids to markSeen,
 * and the change in seen takes them out of the pending ones. A value shared by the module tells
 * other components whether the sheet is up.
 */
import { type Href, router, usePathname } from 'expo-router';
import { useEffect, useMemo, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import { afterClosing } from '../../native/overlay';
import { Published } from '../../seam/service';
import { useSnapshot } from '../../seam/use-snapshot';
import { makeStyles, Sheet, Touchable, WideButton } from '../../ui';
import type { WhatsNewEntry } from './entries';
import { WhatsNewEntryText } from './entry-text';
import { unseenEntries } from './selection';
import { useWhatsNewEntries } from './use-entries';

const SHEET_LIMIT = 5;
/** The screen has settled by then. */
const COMES_UP_AFTER_MS = 800;

/**
 * Lives outside the component so that hooks elsewhere can read it; a second mounted sheet would
 * overwrite it.
 */
const sheetUp = new Published(false);

/** For whatever else would like the user's attention. */
export function useWhatsNewSheetUp(): boolean {
  return useSnapshot(sheetUp);
}

/** Shows once what an update has brought. Mounted once, over all screens. */
export function WhatsNewSheet() {
  const styles = useStyles();
  const t = useT();
  const { markSeen } = useStation().whatsNew;
  const pending = usePendingEntries();
  const onboarding = usePathname().startsWith('/onboarding');
  // They stay in the sheet while it goes down.
  const [shown, setShown] = useState<readonly WhatsNewEntry[]>([]);
  const [visible, setVisible] = useState(false);
  // Another window has shown them meanwhile.
  if (visible && pending.length === 0) setVisible(false);
  // With seven shown this is 2 and the link counts them; with five or fewer it is zero or below
  // and the link names the history instead.
  const more = shown.length - SHEET_LIMIT;

  // Entries already in shown don't count, so the sheet stays down after closing even if markSeen
  // has yet to reach pending.
  const isDue = !visible && !onboarding && pending.some((entry) => !shown.includes(entry));
  useEffect(() => {
    if (!isDue) return;
    const timer = setTimeout(() => {
      trackEvent('whatsnew', 'shown', undefined, pending.length);
      setShown(pending);
      setVisible(true);
    }, COMES_UP_AFTER_MS);
    // Entering the onboarding or a change in pending cancels the wait; if the sheet is still due,
    // the full 800 ms begin anew.
    return () => clearTimeout(timer);
  }, [isDue, pending]);

  useEffect(() => {
    sheetUp.set(visible);
    return () => sheetUp.set(false);
  }, [visible]);

  function close() {
    setVisible(false);
    // Marks all that were pending when the sheet came up, including those past the limit that only
    // the link counted.
    detached('whatsNew.seen', markSeen(shown.map(({ id }) => id)));
  }

  function openHistory() {
    trackEvent('whatsnew', 'history', 'sheet');
    close();
    afterClosing(() => router.push('/whats-new' as Href));
  }

  return (
    <Sheet visible={visible} onClose={close} label={t('whatsNew.title')}>
      <Text role="heading" aria-level={2} style={styles.title}>
        {t('whatsNew.title')}
      </Text>
      <ScrollView style={styles.list} contentContainerStyle={styles.entries}>
        {shown.slice(0, SHEET_LIMIT).map((entry) => (
          <WhatsNewEntryText key={entry.id} entry={entry} placement="whats-new-sheet" />
        ))}
      </ScrollView>
      <View style={styles.foot}>
        <Touchable role="link" hitSlop={8} onPress={openHistory} style={styles.history}>
          <Text style={styles.historyText}>
            {more > 0 ? t('whatsNew.more', { count: more }) : t('whatsNew.history')}
          </Text>
        </Touchable>
        <WideButton label={t('common.done')} onPress={close} />
      </View>
    </Sheet>
  );
}

/** What this install hasn't shown yet. To whoever sets the app up for the first time, nothing in it is news. */
function usePendingEntries(): readonly WhatsNewEntry[] {
  const { seen, markSeen } = useStation().whatsNew;
  const known = useSnapshot(seen);
  const entries = useWhatsNewEntries();
  const ready = useEngineValue((engine) => engine.ready && engine.migrating === null);
  const isSetUp = useEngineValue(({ config }) => config.onboardingCompleted);
  // Null means that nothing was ever recorded. Marking turns it into a list, which ends the first
  // run and keeps the effect from marking again.
  const isFirstRun = ready && !isSetUp && known === null;
  useEffect(() => {
    if (isFirstRun) detached('whatsNew.firstRun', markSeen(entries.map(({ id }) => id)));
  }, [isFirstRun, entries, markSeen]);
  // Memoized because the timer effect depends on this array's identity: a fresh one on each render
  // would restart the wait.
  return useMemo(
    () => (ready && !isFirstRun ? unseenEntries(entries, known ?? []) : []),
    [ready, isFirstRun, entries, known],
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  title: { ...type.screenTitle, marginHorizontal: 20, marginTop: 10, marginBottom: 14 },
  list: { flexGrow: 0, flexShrink: 1, maxHeight: 420 },
  entries: { gap: 16, paddingHorizontal: 20 },
  foot: { gap: 14, paddingHorizontal: 20, paddingTop: 18 },
  history: { alignSelf: 'flex-start' },
  historyText: { ...type.caption, color: colors.brand700, textDecorationLine: 'underline' },
}));
