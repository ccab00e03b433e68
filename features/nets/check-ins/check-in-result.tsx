/*
 * Shows how the site judges the station's check-in, together with the answers that came back over
 * the air. The standing is worked out from the site's check and the current time, and it decides
 * the headline, the colour of the dot and which details appear. While the site has nothing yet,
 * the progress of the sent message fills the gap with a waiting text.
 */
import { Text, View } from 'react-native';
import { clockTime, isSameLocalDay, weekdayDayMonth } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { makeStyles, radius, Touchable, useClock, useShared, useTheme } from '../../../ui';
import type { NetCheck } from '../nets-directory';
import { type CheckStanding, checkStanding, repliesSince } from './check-in';
import type { CheckInProgress, SentCheckIn } from './use-check-in';

/**
 * The `satisfies` clause makes a new standing fail to compile until it has a text here, while `as
 * const` keeps the keys literal for `t`.
 */
const STANDINGS = {
  counted: 'nets.net.result.yes',
  'counted-last': 'nets.net.result.yesLast',
  kept: 'nets.net.result.kept',
  'kept-last': 'nets.net.result.keptLast',
  nothing: 'nets.net.result.nothing',
} as const satisfies Record<CheckStanding, MessageKey>;

interface CheckInResultProps {
  readonly check: NetCheck | null;
  readonly isOn: boolean;
  readonly now: number;
  /** The check-in that was sent from this page last. */
  readonly sent: SentCheckIn | null;
  readonly progress: CheckInProgress;
  /** When the net heard the station. */
  readonly heardAt: number | null;
  /** Null while one can't check in once more. */
  readonly onAgain: (() => void) | null;
}

/** What has become of the station's check-in, by the word of the site. */
export function CheckInResult({ check, isOn, now, sent, progress, heardAt, onAgain }: CheckInResultProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { hour12 } = useClock();
  // Depends on the clock: a session that ended at 100 turns "counted" into "counted-last" at 100,
  // or into "nothing" if the net is on again.
  const standing = checkStanding(check, { active: isOn, now });
  // Without a check there is nothing to draw, even after sending. With a check that says nothing,
  // the block appears only if something was sent from this page.
  if (!check || (standing === 'nothing' && !sent)) return null;

  // Waiting needs proof that the message went out, which is a delivery other than null. Until then
  // the plain "nothing" text stands.
  const isAwaited = standing === 'nothing' && progress.delivery !== null;
  const wasKept = standing === 'kept' || standing === 'kept-last';
  const tellsMinutes = check.addedMinutes !== null || check.canAddMinutes !== null;
  // The site's lines appear for a kept check-in, and for a counted one only when minutes come into
  // it. A standing of "nothing" hides them, as they would tell of another session.
  const lines = wasKept || (standing !== 'nothing' && tellsMinutes) ? check.lines : [];
  // Only check-ins outside of rooms list replies here: at most the latest three, oldest first.
  const replies = sent && !sent.group ? repliesSince(progress.messages, sent.at) : [];
  const heard = (at: number) => {
    const time = clockTime(at, hour12);
    // The weekday and date come before the time only when it was on another local day than now.
    return isSameLocalDay(at, now) ? time : `${weekdayDayMonth(at)}, ${time}`;
  };
  return (
    <View style={shared.block}>
      <Text role="heading" aria-level={2} style={type.navTitle}>
        {t('nets.net.result')}
      </Text>
      <View role="status" style={shared.inlineRow}>
        <View
          style={[styles.dot, standing === 'counted' && styles.counted, (wasKept || isAwaited) && styles.underWay]}
        />
        <Text style={type.bodyStrong}>{t(isAwaited ? 'nets.net.result.waiting' : STANDINGS[standing])}</Text>
        <Text style={type.callsign}>{check.callsign}</Text>
      </View>
      {standing === 'counted' && heardAt !== null && (
        <Text style={type.secondary}>{t('nets.net.result.heardAt', { time: heard(heardAt) })}</Text>
      )}
      {isAwaited && sent && (
        <Text style={type.secondary}>{t(`nets.net.result.${progress.delivery ?? 'sent'}`, { to: sent.to })}</Text>
      )}
      {lines.map((line) => (
        <Text key={line} selectable style={type.body}>
          {line}
        </Text>
      ))}
      {replies.length > 0 && sent && <Text style={type.caption}>{t('nets.net.replied', { from: sent.to })}</Text>}
      {replies.map(({ id, text }) => (
        <Text key={id} selectable style={type.body}>
          {text}
        </Text>
      ))}
      {onAgain && (
        <Touchable role="button" onPress={onAgain} style={[shared.smallButton, styles.again]}>
          <Text style={shared.smallButtonText}>{t('nets.net.again')}</Text>
        </Touchable>
      )}
    </View>
  );
}

/**
 * Order matters where the dot is styled: the later entries replace its neutral grey. A
 * "counted-last" standing matches neither and stays grey.
 */
const useStyles = makeStyles(({ colors, stateColors }) => ({
  dot: { width: 9, height: 9, borderRadius: radius.pill, backgroundColor: colors.neutral400 },
  counted: { backgroundColor: stateColors.delivered },
  underWay: { backgroundColor: colors.brand500 },
  again: { alignSelf: 'flex-start' },
}));
