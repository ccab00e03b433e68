/*
 * Three components each decide from the engine's state whether a warning card is due, and render
 * nothing when it isn't. When it is, they hand their texts, the page to open and their handlers to
 * one shared card, which calls the handler before it navigates. The beacon and battery cards can
 * be dismissed, and that is written to the config rather than kept in the component, so it
 * outlasts the screen. The card about missing links can't be dismissed; it keeps a short local
 * wait instead, so that a link still being set up doesn't raise it.
 */
import { type Href, router } from 'expo-router';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { backgroundLink } from '../../engine/background/background-link';
import { useEngineValue, useLinkStatus } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackBatteryNotice, trackBeaconNotice, trackEvent } from '../../foundation/reports/analytics';
import { look } from '../../native/look';
import { IconX, makeStyles, mouseFirst, radius, Touchable, useAppActive, useScreenFocused, useTheme } from '../../ui';
import { shouldShowBeaconNotice } from '../beacon/beacon-profile';
import { noLinkNoticeWaits, shouldShowNoLinkNotice } from './no-link';

// What stands under the header of the messages tab while messages can't come in or go out as the user may think.

export const NO_LINK_NOTICE_WAIT_MS = 6000;

export function NoLinkNotice() {
  const t = useT();
  const { transports } = useLinkStatus();
  // What is written here leaves through the device that holds the station, and its messages come here too.
  const wanted = useEngineValue(
    ({ ready, config, leaseHolder }) => ready && leaseHolder === null && shouldShowNoLinkNotice(config, transports),
  );
  // Decides between the two ways into the card: with a channel on it is held back for the wait,
  // with none on it is shown at once.
  const waits = useEngineValue(({ config }) => noLinkNoticeWaits(config));
  const [waited, setWaited] = useState(false);
  // Say a Bluetooth channel is on but not connected. If it connects after 2 seconds, wanted turns
  // false, the cleanup clears the timer and nobody sees a card. If it is still down after 6000 ms,
  // the timer sets waited and the card appears.
  useEffect(() => {
    if (!wanted || !waits) {
      // Copies wanted in both directions. True shows the card without delay, as no channel could
      // still connect; false resets the wait, so that the next loss of all links waits its full
      // time again.
      setWaited(wanted);
      return;
    }
    const timer = setTimeout(() => setWaited(true), NO_LINK_NOTICE_WAIT_MS);
    return () => clearTimeout(timer);
  }, [wanted, waits]);

  // Both are tested because the effect runs after the render: when a link has just connected,
  // waited is still true from before, and wanted alone takes the card away in that render.
  if (!wanted || !waited) return null;
  const title = t('noLinkNotice.title');
  const detail = t(mouseFirst() ? 'noLinkNotice.detail.mouse' : 'noLinkNotice.detail');
  return (
    <Notice
      urgent
      title={title}
      detail={detail}
      spoken={`${title} ${detail}`}
      href="/radio"
      onOpen={() => trackEvent('radio', 'no_link_notice_opened')}
    />
  );
}

export function BeaconNotice() {
  const t = useT();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const wanted = useEngineValue(({ config }) => shouldShowBeaconNotice(config));
  if (!wanted) return null;
  return (
    <Notice
      title={t('beaconNotice.title')}
      detail={t(mouseFirst() ? 'beaconNotice.detail.mouse' : 'beaconNotice.detail')}
      spoken={t('beaconNotice.openA11y')}
      href="/radio"
      onOpen={() => trackBeaconNotice('opened')}
      onDismiss={() => {
        trackBeaconNotice('dismissed');
        // The promise is not awaited, since a press handler has nobody to hand it to; detached
        // takes it under a label of its own.
        detached('beaconNotice.dismiss', updateConfig({ beaconNoticeDismissed: true }));
      }}
    />
  );
}

/** Stays away where no system restricts the app, and comes back for nobody who dismissed it. */
export function BatteryNotice() {
  const t = useT();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const dismissed = useEngineValue(({ config }) => config.batteryNoticeDismissed);
  // Drawn again on both, for the user may come back from the system's settings.
  useScreenFocused();
  useAppActive();
  // Compared with false on purpose: an answer that is neither true nor false counts as no
  // restriction, where a plain negation would show the card for null or undefined.
  if (dismissed || backgroundLink.isIgnoringBatteryOptimizations() !== false) return null;
  return (
    <Notice
      title={t('battery.title')}
      detail={t('battery.detail')}
      spoken={t('battery.openA11y')}
      href="/radio/background"
      onOpen={() => trackBatteryNotice('opened')}
      onDismiss={() => {
        trackBatteryNotice('dismissed');
        detached('batteryNotice.dismiss', updateConfig({ batteryNoticeDismissed: true }));
      }}
    />
  );
}

interface NoticeProps {
  readonly title: string;
  readonly detail: string;
  /**
   * Read out by a screen reader in place of the title and detail, because the label of the
   * touchable stands for the text inside it.
   */
  readonly spoken: string;
  readonly urgent?: boolean;
  /** Where it is mended. */
  readonly href: Href;
  readonly onOpen: () => void;
  /**
   * Without it the card has no close button.
   */
  readonly onDismiss?: () => void;
}

function Notice({ title, detail, spoken, urgent = false, href, onOpen, onDismiss }: NoticeProps) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();

  function open() {
    onOpen();
    router.push(href);
  }

  // The two touchables are neighbours and not nested, so a press on the close button can't open
  // the page as well.
  return (
    <View style={[styles.card, urgent && styles.urgent]}>
      <Touchable role="button" aria-label={spoken} scaleTo={1} onPress={open} style={styles.body}>
        <Text style={type.bodyStrong}>{title}</Text>
        <Text style={type.caption}>{detail}</Text>
      </Touchable>
      {onDismiss && (
        <Touchable
          role="button"
          aria-label={t('common.dismissNotice')}
          scaleTo={0.9}
          onPress={onDismiss}
          style={styles.dismiss}
        >
          <IconX size={14} color={colors.neutral600} />
        </Touchable>
      )}
    </View>
  );
}

/**
 * The urgent style follows the card style in the list, so its bar replaces the brand coloured one
 * at the same width of 3.
 */
const useStyles = makeStyles(({ colors, stateColors, shadowSm }) => ({
  card: {
    flexDirection: 'row',
    marginHorizontal: 14,
    marginBottom: 8,
    borderRadius: radius.control,
    overflow: 'hidden',
    backgroundColor: colors.surfaceRaised,
    ...look.bar(colors.brand500, 3),
    ...shadowSm,
  },
  urgent: look.bar(stateColors.failed, 3),
  body: { flex: 1, paddingVertical: 10, paddingLeft: 14, paddingRight: 12, gap: 1 },
  dismiss: { width: 40, alignItems: 'center', justifyContent: 'center' },
}));
