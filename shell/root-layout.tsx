/*
 * Mounts the theme, the languages and a crash boundary, then settles in steps whether the app may
 * run in this window. Fonts and the browser check come first: while either is outstanding a
 * loading view stands, and a browser that fails the check gets a page in place of the app. Past
 * that point the gates mount, and within them the station is asked for. Its services and link are
 * then handed down to everything below, so the settings, prompts and screens can count on them.
 */
import { StatusBar } from 'expo-status-bar';
import { type ReactNode, useEffect, useState } from 'react';
import { View } from 'react-native';
import { AppEngineProvider } from '../engine/app-engine-provider';
import { EngineTurn } from '../engine/engine-turn';
import { StationContext } from '../engine/use-station';
import { startBasemapWatchdog } from '../features/basemap/basemap-watchdog';
import { CarBridge } from '../features/car/car-bridge';
import { RetryOfferPrompt } from '../features/delivery/retry-offer';
import { ArrivalsAloud } from '../features/messages/conversation/arrivals-aloud';
import { PacketCallPrompt } from '../features/packet-terminal/packet-call-prompt';
import { AutoUpdate } from '../features/updates/auto-update';
import { SideloadGate } from '../features/updates/sideload/sideload-gate';
import { UpdateCard } from '../features/updates/update-card';
import { WhatsNewSheet } from '../features/whats-new/whats-new-sheet';
import { WorldProvider } from '../features/world/world-provider';
import { I18nProvider } from '../foundation/locale/i18n-provider';
import { MotionSetting } from '../ui/motion-setting';
import { useShortWindow } from '../ui/screen-hooks';
import { makeStyles, useTheme } from '../ui/theme';
import { ThemeProvider, WindowColours } from '../ui/theme-provider';
import { useAppFonts } from './app-fonts';
import { CrashBoundary } from './crash-boundary';
import { HapticsSetting, KeepScreenOn, ScreenRotation } from './display-settings';
import { FeatureFlagGuard } from './feature-flag-guard';
import { FirstRunGate } from './first-run-gate';
import { FollowNotifications } from './follow-notifications';
import { WindowFrame } from './frame/window-frame';
import { LoadingView } from './full-page';
import { HomeGate } from './home-gate';
import { MendedNotice } from './mended-notice';
import { MigrationGate } from './migration-gate';
import { NewNavTracker } from './navigation/new-nav-tracker';
import { OldBrowserPage, StorageRefused, useBrowserSupport } from './old-browser';
import { noteEngineFilled } from './page-guards';
import { reachStation } from './reach-station';
import { SafeFrame } from './safe-frame';
import { ScreenReports } from './screen-reports';
import { ScreenStack } from './screen-stack';
import { ScreenTitle } from './screen-title';
import { NothingStored, StationAwaited, StationLost } from './station-lost';
import { TabLockCover } from './tab-lock-cover';
import { useTabNavigatorNote } from './tab-navigator-note';
import { useArrived } from './use-arrived';

/** Everything around the screens, from the outside in. */
export function RootLayout() {
  // The boundary sits inside the theme and the languages, so whatever it draws can read both.
  return (
    <ThemeProvider>
      <WindowColours />
      <I18nProvider>
        <CrashBoundary area="root">
          <AppShell />
        </CrashBoundary>
      </I18nProvider>
    </ThemeProvider>
  );
}

/** Nothing of the app runs, the station included, before the window can show it and keep its data. */
function AppShell() {
  // All hooks stand above the first early return, because React needs the same ones in the same
  // order when the browser check moves on from 'checking'.
  const styles = useStyles();
  const { scheme } = useTheme();
  const short = useShortWindow();
  const waiting = useAppFonts();
  const support = useBrowserSupport();
  useTabNavigatorNote();
  // Mounting again writes no second line, since noteEngineFilled keeps a flag of its own outside
  // the component.
  useEffect(noteEngineFilled, []);
  useEffect(() => startBasemapWatchdog(), []);

  // The first render ends here in any case: the browser's answer comes from a promise that an
  // effect starts. While fonts are awaited, even a refused browser sees the loading view.
  if (waiting || support.state === 'checking') return <LoadingView />;
  if (support.state === 'refused' || support.state === 'insecure') {
    return <StorageRefused insecure={support.state === 'insecure'} />;
  }
  // A state that none of these returns names goes on to the app.
  if (support.state === 'too-old') return <OldBrowserPage missing={support.missing} />;
  // TabLockCover stands beside the gates and not within them, so it can show while the station is
  // still awaited. Inside OfStation, what comes before MigrationGate mounts as soon as the station
  // is there, whatever that gate draws; the screens have to pass all three inner gates.
  return (
    <View style={styles.window}>
      <StatusBar style={scheme === 'dark' ? 'light' : 'dark'} hidden={short} />
      <SideloadGate>
        <EngineTurn owner="app">
          <OfStation>
            <KeepScreenOn />
            <ScreenRotation />
            <MotionSetting />
            <HapticsSetting />
            <MendedNotice />
            <ArrivalsAloud />
            <RetryOfferPrompt />
            <PacketCallPrompt />
            <WhatsNewSheet />
            <FeatureFlagGuard />
            <NewNavTracker />
            <CarBridge />
            <ScreenReports />
            <ScreenTitle />
            <MigrationGate>
              <FirstRunGate>
                <HomeGate>
                  <SafeFrame>
                    <NothingStored />
                    <WindowFrame>
                      <ScreenStack />
                    </WindowFrame>
                    <UpdateCard />
                  </SafeFrame>
                </HomeGate>
              </FirstRunGate>
            </MigrationGate>
            <FollowNotifications />
          </OfStation>
        </EngineTurn>
      </SideloadGate>
      <TabLockCover />
    </View>
  );
}

/** Draws no screen until the station is there, so that none has to do without it. */
function OfStation({ children }: { readonly children: ReactNode }) {
  // Handed over uncalled, so React runs reachStation on the first render and keeps that promise.
  // Called in the render body, it could start another station after the first has stopped, because
  // stopping clears the shared promise.
  const [reaching] = useState(reachStation);
  const station = useArrived(reaching);
  // StationAwaited has neither StationContext nor an engine around it here, so it must not use
  // hooks that need them.
  if (!station) return <StationAwaited />;
  const { services, link } = station;
  // StationLost needs the context, as its notice reads the station's updates. It is a sibling of
  // the app's tree, so losing the link adds a notice without unmounting the screens.
  return (
    <StationContext value={services}>
      <StationLost link={link} />
      <AppEngineProvider services={services} link={link}>
        <AutoUpdate>
          <WorldProvider>{children}</WorldProvider>
        </AutoUpdate>
      </AppEngineProvider>
    </StationContext>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  window: { flex: 1, backgroundColor: colors.bg },
}));
