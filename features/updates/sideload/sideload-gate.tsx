/*
 * Wraps the app and decides what a newer build does to it. Gate starts the checks in an effect and
 * reads the resulting release from offers.offer. A required release is rendered instead of the
 * children, while an optional one goes into a sheet beside them once a short wait is over. Both
 * views share Status and UpdateButton, which work on the same updater, so a download looks the
 * same in either place. With no sideload the children are rendered as they are and no check
 * starts.
 */
import { type ReactNode, useEffect } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { useSnapshot } from '../../../seam/use-snapshot';
import { makeStyles, Sheet, useAfter, useTheme, WideButton } from '../../../ui';
import { apkBusy } from './apk-updater';
import { promptShown, type SideloadRelease } from './release';
import { sideload as ownSideload, type Sideload } from './sideload';
import { Status, UpdateButton } from './sideload-pieces';

/**
 * Holds back only the optional prompt, so that it doesn't open over an app that has just appeared;
 * a required release ignores it.
 */
const PROMPT_AFTER_MS = 1500;
/**
 * Bytes in a megabyte of 1024 × 1024. A size of 26,738,688 bytes is 25.5 of these and is shown as
 * 26.
 */
const MEGABYTE = 1_048_576;

interface SideloadGateProps {
  /**
   * Left out, it falls back to this build's own sideload. An explicit null doesn't trigger the
   * default and turns the gate off.
   */
  readonly sideload?: Sideload | null;
  readonly children: ReactNode;
}

/** Offers newer builds over the app, and takes its place where it can't go on without one. */
export function SideloadGate({ sideload = ownSideload, children }: SideloadGateProps) {
  // The hooks live in Gate because they need a sideload; branching here keeps them from being
  // called conditionally.
  return sideload ? <Gate sideload={sideload}>{children}</Gate> : children;
}

function Gate({ sideload, children }: { readonly sideload: Sideload; readonly children: ReactNode }) {
  const { offers } = sideload;
  const { release } = useSnapshot(offers.offer);
  const settled = useAfter(PROMPT_AFTER_MS);
  // startApkChecks returns the function that ends the checks, and the effect hands it on as its
  // cleanup. Without that return, timers would outlive the gate.
  useEffect(() => offers.startApkChecks(), [offers]);
  // This return has to stay below the hooks, whose order must be the same in each render. It
  // leaves the children out, so an app that is already running is unmounted when a required
  // release arrives.
  if (release?.required) return <RequiredUpdate sideload={sideload} release={release} />;
  return (
    <>
      {children}
      {release && settled && <UpdatePrompt sideload={sideload} release={release} />}
    </>
  );
}

interface ReleaseProps {
  readonly sideload: Sideload;
  readonly release: SideloadRelease;
}

function UpdatePrompt({ sideload, release }: ReleaseProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { offers, updater } = sideload;
  const { later } = useSnapshot(offers.offer);
  const busy = apkBusy(useSnapshot(updater.state));
  const { version, notes, size } = release;

  // The sheet's onClose calls this too, not just the button that is disabled while busy, so the
  // check for a running download has to be in here.
  function putOff() {
    if (!busy) offers.putOff(release);
  }

  // promptShown compares the release with what was last put off, at the time of this render.
  // Putting off changes `later` in the offer, which is what closes the sheet; there is no open
  // flag of its own. An announced size that isn't a number is parsed to 0, and then the size line
  // is left out.
  return (
    <Sheet visible={promptShown(release, later, timeOfDay())} onClose={putOff} label={t('sideload.prompt.title')}>
      <View style={styles.prompt}>
        <Text role="heading" aria-level={2} style={type.screenTitle}>
          {t('sideload.prompt.title')}
        </Text>
        <Text style={type.body}>{t('sideload.prompt.body', { version })}</Text>
        {notes !== '' && (
          <ScrollView style={styles.notes}>
            <Text style={type.body}>{notes}</Text>
          </ScrollView>
        )}
        {size > 0 && <Text style={type.caption}>{t('sideload.size', { size: Math.round(size / MEGABYTE) })}</Text>}
        <Text style={type.caption}>{t('sideload.permission')}</Text>
        <Status sideload={sideload} release={release} />
        <UpdateButton sideload={sideload} release={release} />
        <WideButton label={t('sideload.later')} disabled={busy} onPress={putOff} />
      </View>
    </Sheet>
  );
}

/** In the place of the whole app. */
function RequiredUpdate({ sideload, release }: ReleaseProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { top, bottom } = useSafeAreaInsets();
  const { version, notes } = release;
  // flexGrow on the content centres short text in the page and still lets long notes scroll. The
  // insets are added to the padding because nothing else is around this page to keep it clear of
  // the screen's edges.
  return (
    <ScrollView
      style={styles.page}
      contentContainerStyle={[styles.centred, { paddingTop: top + 24, paddingBottom: bottom + 24 }]}
    >
      <View style={styles.column}>
        <Text role="heading" aria-level={1} style={[type.screenTitle, styles.title]}>
          {t('sideload.required.title')}
        </Text>
        <Text style={type.body}>{t('sideload.required.body', { version })}</Text>
        {notes !== '' && <Text style={type.body}>{notes}</Text>}
        <Text style={type.caption}>{t('sideload.permission')}</Text>
        <Status sideload={sideload} release={release} />
        <UpdateButton sideload={sideload} release={release} />
      </View>
    </ScrollView>
  );
}

/**
 * In the prompt the notes may shrink and stop at 200, so long ones scroll inside their own box and
 * leave the buttons in reach.
 */
const useStyles = makeStyles(({ colors }) => ({
  prompt: { flexShrink: 1, gap: 12, paddingHorizontal: 20, paddingTop: 10, paddingBottom: 6 },
  notes: { flexGrow: 0, flexShrink: 1, maxHeight: 200 },
  page: { flex: 1, backgroundColor: colors.bg },
  centred: { flexGrow: 1, justifyContent: 'center', paddingHorizontal: 24 },
  column: { width: '100%', maxWidth: 440, alignSelf: 'center', gap: 14 },
  title: { fontSize: 20 },
}));
