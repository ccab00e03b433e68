/*
 * Runs an updater for the app's scripts around the whole interface and covers it while the updater
 * asks for that. The updater is created once and reads the app through callbacks, which look into
 * a ref that each render refreshes. Touches and keyboard changes are passed on to it, and its
 * `covers` value comes back as a snapshot that decides whether the cover is drawn. It starts when
 * the component mounts and stops, together with the keyboard listeners, when it unmounts.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, Keyboard, StyleSheet, Text, TextInput, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { useT } from '../../foundation/locale/i18n-provider';
import { systemTiming } from '../../foundation/time/timing';
import { appFront } from '../../native/app-front';
import { carModule } from '../../native/car';
import { scriptUpdates } from '../../native/script-updates';
import { useSnapshot } from '../../seam/use-snapshot';
import { makeStyles, useTheme } from '../../ui';
import { AutoUpdater } from './auto-updater';

/** Keeps the scripts of a phone's app current. Mounted once, around everything that can be touched. */
export function AutoUpdate({ children }: { readonly children: ReactNode }) {
  // The hooks live in a component of their own, so that where script updates are off no updater is
  // created and the children stand without a wrapper.
  return scriptUpdates.enabled ? <UpdatedApp>{children}</UpdatedApp> : children;
}

const WHOLE = { flex: 1 } as const;

function UpdatedApp({ children }: { readonly children: ReactNode }) {
  const updateState = scriptUpdates.useState();
  const { updates } = useStation();
  const station = useEngineValue(({ ready, migrating, config, outboundActivity }) => ({
    engineReady: ready && migrating === null,
    onboardingCompleted: config.onboardingCompleted,
    emergencyActive: config.emergencyActive,
    outboundActivity,
  }));
  const latest = useRef({ updateState, station });
  // The updater's callbacks were made in the first render and would otherwise see that render's
  // values for good.
  latest.current = { updateState, station };

  // The initializer form of `useState` makes one updater for the life of the component; building
  // it in the body would make another with each render.
  const [updater] = useState(
    () =>
      new AutoUpdater({
        timing: systemTiming,
        front: appFront,
        scripts: scriptUpdates,
        updateState: () => latest.current.updateState,
        async station() {
          // These facts are taken before the wait for the outbound activity; car and typing are
          // asked after it, when the answer is put together.
          const { outboundActivity, ...facts } = latest.current.station;
          const { onTheAir, ...activity } = await outboundActivity();
          return { ...facts, ...activity, transferring: onTheAir, carConnected: isCarConnected(), typing: isTyping() };
        },
        restart: () => updates.applyScripts(),
      }),
  );

  const covered = useSnapshot(updater.covers);

  useEffect(() => {
    updater.start();
    const shown = Keyboard.addListener('keyboardDidShow', () => updater.keyboardChanged(true));
    const hidden = Keyboard.addListener('keyboardDidHide', () => updater.keyboardChanged(false));
    return () => {
      updater.stop();
      shown.remove();
      hidden.remove();
    };
  }, [updater]);

  // Touches inside the children bubble up to this handler, which notes them without taking them
  // away. The cover comes after the children and so lies on top of them.
  return (
    <View style={WHOLE} onTouchStart={() => updater.touched()}>
      {children}
      {covered && <Cover />}
    </View>
  );
}

function Cover() {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  return (
    <View aria-modal aria-live="polite" style={styles.cover}>
      <ActivityIndicator color={colors.brand500} />
      <Text style={styles.words}>{t('update.applying')}</Text>
    </View>
  );
}

function isCarConnected(): boolean {
  try {
    // A missing module gives undefined, which the strict comparison turns into false.
    return carModule?.sessionState().active === true;
  } catch {
    // A car module that throws counts as no car, so the station's facts can still be given.
    return false;
  }
}

function isTyping(): boolean {
  return TextInput.State.currentlyFocusedInput() !== null;
}

const useStyles = makeStyles(({ colors, type }) => ({
  cover: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 14,
    backgroundColor: colors.bg,
  },
  words: type.bodyStrong,
}));
