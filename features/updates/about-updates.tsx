/*
 * Shows how the running copy is updated, choosing the section by platform and by what is ready.
 * The sections for the page, the desktop app and a phone's scripts turn their state into a
 * headline and details, which one shared block lays out. The states come from hooks, and the
 * restarts for app, bundle and scripts from the station's `updates`. Those restarts are wrapped so
 * that both the attempt and its failure are counted, while the error still reaches the control
 * that began it.
 */
import { type ReactNode, useState } from 'react';
import { Text, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { desktopInfo, isDesktop, trayMessageKey } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { relativeAgePhrase } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent, trackFailure } from '../../foundation/reports/analytics';
import { appFacts } from '../../native/app-facts';
import { scriptUpdates } from '../../native/script-updates';
import { SectionHeading, useShared, useTheme, WideButton } from '../../ui';
import type { DesktopBundleState } from './desktop-bundler';
import type { DesktopUpdateState } from './desktop-updater';
import { reloadPage } from './page-updates';
import { RestartControls } from './restart-controls';
import { sideload } from './sideload/sideload';
import { SideloadAboutSection } from './sideload/sideload-section';
import { percentOf } from './update-words';
import {
  useDesktopBundle,
  useDesktopUpdate,
  useRunningFromDownload,
  useScriptUpdate,
  useWebUpdate,
} from './use-updates';

/** How this copy gets newer, and what it would get now. */
export function AboutUpdates() {
  // Asked before the platform, so a page update that is ready takes the place of every other
  // section.
  const isPageOld = useWebUpdate().stage === 'ready';
  if (isPageOld) return <WebUpdateSection />;
  // The desktop app reports the platform `web` too, so `isDesktop` has to tell it from a browser,
  // where nothing is shown.
  if (appFacts.platform === 'web') return isDesktop() && <DesktopUpdateSection />;
  return (
    <>
      {sideload && <SideloadAboutSection sideload={sideload} />}
      {(scriptUpdates.enabled || !sideload) && <ScriptUpdateSection />}
    </>
  );
}

interface UpdatesBlockProps {
  readonly headline: string;
  /**
   * Shown in this order. Null and empty entries are dropped, and each text is also its React key,
   * so two details of one block must not be equal.
   */
  readonly details: readonly (string | null)[];
  /**
   * Null or left out hides the line with the time of the last check.
   */
  readonly checkedAt?: number | null;
  readonly children?: ReactNode;
}

function UpdatesBlock({ headline, details, checkedAt = null, children }: UpdatesBlockProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <>
      <SectionHeading label={t('about.updates')} />
      <View style={shared.block}>
        <Text aria-live="polite" style={type.bodyStrong}>
          {headline}
        </Text>
        {details.filter(Boolean).map((detail) => (
          <Text key={detail} style={type.caption}>
            {detail}
          </Text>
        ))}
        {checkedAt !== null && (
          <Text style={type.data}>{t('about.lastChecked', { age: relativeAgePhrase(checkedAt) })}</Text>
        )}
        {children}
      </View>
    </>
  );
}

function DesktopUpdateSection() {
  const t = useT();
  const app = useDesktopUpdate();
  const bundle = useDesktopBundle();
  // A bundle that is ready is offered first, unless a whole app update is ready as well: then that
  // one is shown.
  if (bundle?.stage === 'ready' && app?.stage !== 'ready') return <BundleUpdate bundle={bundle} />;
  // The app can be current while the bundler, idle again, has missed a bundle. Saying "current"
  // would then be wrong, so the state is shown as failed, with the details and the check button of
  // that stage.
  const isBehind = app?.stage === 'current' && bundle?.stage === 'idle' && bundle.missed;
  if (app) return <AppUpdate app={isBehind ? { ...app, stage: 'failed', message: '' } : app} />;
  // Only where neither updater has a state do the words about updating by hand or from a folder
  // apply.
  if (bundle) return null;
  const by = desktopInfo()?.installed ? 'about.byHand' : 'about.fromFolder';
  return <UpdatesBlock headline={t(by)} details={[t(`${by}.detail`)]} />;
}

function AppUpdate({ app }: { readonly app: DesktopUpdateState }) {
  const t = useT();
  const { updates } = useStation();
  const isMisplaced = useRunningFromDownload();
  const { stage } = app;
  const takenBack = desktopInfo()?.takenBack;

  // At most one stage contributes its lines; the notes on a version taken back and on a misplaced
  // app can stand beside any stage. False conditions leave null, which the block drops.
  const details = [
    stage === 'downloading' && app.fraction !== null
      ? t('about.desktopUpdate.progress', { percent: percentOf(app.fraction) })
      : null,
    stage === 'ready' ? t(trayMessageKey('about.desktopUpdate.readyDetail')) : null,
    stage === 'ready' ? app.notes : null,
    stage === 'failed' ? t('about.desktopUpdate.failedDetail') : null,
    takenBack ? t('about.desktopUpdate.takenBack', { version: takenBack }) : null,
    isMisplaced ? t('about.desktopUpdate.macMove') : null,
  ];
  // Not every stage carries a version or a check time, hence the `in` checks. The check button is
  // missing while checking, downloading or ready, so no second check starts from here during
  // those.
  return (
    <UpdatesBlock
      headline={t(HEADLINES[stage], { version: 'version' in app ? app.version : '' })}
      details={details}
      checkedAt={'checkedAt' in app ? app.checkedAt : null}
    >
      {stage === 'ready' && (
        <RestartControls
          cancel="about.desktopUpdate.cancel"
          restart={counted(['desktop_update', 'install'], 'install', updates.installApp)}
        />
      )}
      {(stage === 'idle' || stage === 'current' || stage === 'failed') && (
        <WideButton label={t('about.check')} onPress={() => detached('desktopUpdate.check', updates.check())} />
      )}
    </UpdatesBlock>
  );
}

/**
 * `satisfies` makes a new stage without a headline a type error, and `as const` keeps the keys
 * literal for `t`.
 */
const HEADLINES = {
  idle: 'about.desktopUpdate.notYet',
  checking: 'about.desktopUpdate.checking',
  current: 'about.desktopUpdate.current',
  downloading: 'about.desktopUpdate.downloading',
  ready: 'about.desktopUpdate.ready',
  failed: 'about.desktopUpdate.failed',
} as const satisfies Record<DesktopUpdateState['stage'], string>;

function BundleUpdate({ bundle }: { readonly bundle: Extract<DesktopBundleState, { readonly stage: 'ready' }> }) {
  const t = useT();
  const { updates } = useStation();
  return (
    <UpdatesBlock
      headline={t('about.desktopBundle.ready')}
      details={[t('about.desktopBundle.readyDetail'), bundle.notes]}
    >
      <RestartControls
        cancel="about.desktopUpdate.cancel"
        restart={counted(['desktop_update', 'reload'], 'reload', updates.applyBundle)}
      />
    </UpdatesBlock>
  );
}

function WebUpdateSection() {
  const t = useT();
  const [leaving, setLeaving] = useState(false);

  function reload() {
    // Set before the reload begins, so the button shows busy while the old page is still there.
    setLeaving(true);
    trackEvent('web_update', 'reload');
    detached('webUpdate.reload', reloadPage());
  }

  return (
    <UpdatesBlock headline={t('about.webUpdate.ready')} details={[t('about.webUpdate.readyDetail')]}>
      <WideButton label={t('about.webUpdate.reload')} tone="main" busy={leaving} onPress={reload} />
    </UpdatesBlock>
  );
}

/** The scripts of a phone, which the app itself replaces between two versions of it. */
function ScriptUpdateSection() {
  const shared = useShared();
  const { type, stateColors } = useTheme();
  const t = useT();
  const { updates } = useStation();
  const { description, checkedAt } = useScriptUpdate();
  // Covers the download as well as the check, so the button stays busy until both are over.
  const [checking, setChecking] = useState(false);
  const { fallback } = scriptUpdates.running;

  async function check() {
    setChecking(true);
    try {
      const found = await scriptUpdates.check();
      trackEvent('update', 'checked', found ? 'available' : 'current');
      // `finally` still runs on this way out and frees the button.
      if (!found) return;
      await scriptUpdates.fetch();
      trackEvent('update', 'downloaded');
    } catch {
      // A failed check and a failed fetch both end here and are counted alike. The error goes no
      // further, which is why the button can drop the promise.
      trackFailure('update', 'check');
    } finally {
      setChecking(false);
    }
  }

  return (
    <>
      <UpdatesBlock
        headline={description.headline}
        details={[description.detail]}
        checkedAt={description.stage === 'current' ? checkedAt : null}
      >
        {description.canCheck && <WideButton label={t('about.check')} busy={checking} onPress={() => void check()} />}
        {description.canRestart && (
          <RestartControls
            cancel="about.restart.cancel"
            restart={counted(['update', 'applied'], 'reload', updates.applyScripts)}
          />
        )}
      </UpdatesBlock>
      {fallback && (
        <View style={shared.errorBlock}>
          <Text style={[type.bodyStrong, { color: stateColors.failed }]}>{t('about.fallback')}</Text>
          <Text style={type.caption}>{[t('about.fallback.detail'), fallback.reason].filter(Boolean).join(' ')}</Text>
        </View>
      )}
    </>
  );
}

/** The same restart, told to whoever counts them. */
function counted([category, action]: [string, string], failure: string, restart: () => Promise<void>) {
  return async () => {
    // Counted before the restart, because one that succeeds may leave no running code to count it
    // afterwards.
    trackEvent(category, action);
    try {
      await restart();
    } catch (error) {
      trackFailure(category, failure);
      // Thrown on, so that counting a failure doesn't make the restart look successful to its
      // caller.
      throw error;
    }
  };
}
