/*
 * Draws the strip under the room's header: the station's membership, the switch for alerts, the
 * meeting time, the head count and the logger's receipt. The membership and the count come ready
 * in the facts, while the schedule looks up the listed net by itself. Nothing is stored here: the
 * switch and the count button start work in the engine or in the room's commands, and the strip
 * changes when new props arrive.
 */
import { useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { minutesLeft, relativeAgePhrase, weekdayDayMonth } from '../../../foundation/locale/format-time';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import type { NetStatus } from '../../../messaging/groups/net-status';
import { APRS_THURSDAY_GROUP, aprsThursdayWindow } from '../../../messaging/groups/thursday-net';
import { netThreadId } from '../../../storage';
import {
  IconBell,
  IconMute,
  MiniButton,
  makeStyles,
  radius,
  Touchable,
  useClock,
  useShared,
  useTheme,
} from '../../../ui';
import { ServiceMark } from '../../services/service-mark';
import { netWhen } from '../net-schedule';
import { netStateLine } from '../net-when-line';
import type { RoomFacts } from './room-facts';
import { useGroupNet } from './use-group-net';

interface StatusStripProps {
  readonly group: string;
  readonly facts: RoomFacts;
  /** Null as long as the group has no conversation: there is nothing to mute. */
  readonly muted: boolean | null;
  /** When the logger of the weekly net has listed the station. */
  readonly loggedAt: string | null;
  /**
   * The ages, the time left and the schedule are all worked out from this one moment, so the lines
   * of one render agree with each other.
   */
  readonly now: number;
  readonly onCount: () => void;
}

/** Where the station stands with a group, and how the group is doing. */
export function StatusStrip({ group, facts, muted, loggedAt, now, onCount }: StatusStripProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The line with the count shows when there is a number or the station is in. A member without a
  // number reads that it is unknown and can ask; somebody outside sees an earlier number but gets
  // no button. While an answer is awaited the button is disabled, so the question isn't sent
  // twice.
  const { status, isIn, expiresSoon, headCount, isCounting } = facts;
  // True while a join or a leave waits for the server's answer. With membership "out", neither
  // confirmed nor lapsed, the text says "leaving" and the mark stands beside it. A lapsed
  // membership waits for nothing, and an unknown one was never asked for.
  const isAwaited = !status.confirmed && !status.lapsed && status.membership !== 'unknown';
  return (
    <View style={styles.strip}>
      <View style={styles.row}>
        <View
          style={[
            styles.dot,
            status.membership === 'unknown' && styles.unknownDot,
            isIn && (expiresSoon ? styles.soonDot : styles.inDot),
          ]}
        />
        <Text role="status" style={[type.bodyStrong, styles.shrinks]}>
          {statusText(status, now, t)}
        </Text>
        {isAwaited && <ServiceMark label={t('groups.pending')} />}
        <View style={styles.gap} />
        {muted !== null && <AlertsSwitch group={group} muted={muted} />}
      </View>
      <Schedule group={group} now={now} />
      {(headCount || isIn) && (
        <Line
          text={
            headCount
              ? `${t('net.count', { count: headCount.count })} · ${relativeAgePhrase(headCount.at, now)}`
              : t('net.count.unknown')
          }
        >
          {isIn && (
            <MiniButton
              label={t(isCounting ? 'net.count.asking' : 'net.count.update')}
              disabled={isCounting}
              onPress={onCount}
            />
          )}
        </Line>
      )}
      {loggedAt !== null && <Line text={t('net.logged', { time: loggedAt })} />}
      {isIn && expiresSoon && <Text style={[type.secondary, styles.soon]}>{t('net.expiring')}</Text>}
    </View>
  );
}

/**
 * Picks the sentence for the membership. It takes the translator as a parameter, as it is a plain
 * function and can't call the hook.
 */
function statusText({ membership, expiresAt, lapsed, confirmed }: NetStatus, now: number, t: Translate): string {
  if (membership === 'unknown') return t('net.status.never');
  // Lapsed is looked at before confirmed: a membership that ran out reads as lapsed, whether or
  // not a leave was confirmed.
  if (membership === 'out')
    return t(lapsed ? 'net.status.lapsed' : confirmed ? 'net.status.left' : 'net.status.leaving');
  // Without an expiry there is no time to count down. With one that lies 1,800,000 ms ahead of
  // now, that difference is what minutesLeft gets.
  return expiresAt === null ? t('net.status.in') : t('net.status.inLeft', { left: minutesLeft(expiresAt - now) });
}

/**
 * Checked means that alerts are on, the reverse of muted. A press on a muted group thus stores
 * false and turns them on. The switch keeps no state of its own, so it moves only when the muted
 * value it is given changes.
 */
function AlertsSwitch({ group, muted }: { readonly group: string; readonly muted: boolean }) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const setMuted = useEngineValue((engine) => engine.setMuted);
  return (
    <Touchable
      role="switch"
      aria-checked={!muted}
      hitSlop={6}
      onPress={() => detached('net.setMuted', setMuted(netThreadId(group), !muted))}
      style={styles.alerts}
    >
      {muted ? <IconMute size={13} /> : <IconBell size={13} />}
      <Text style={[shared.miniButtonText, styles.alertsText]}>{t(muted ? 'net.alerts.quiet' : 'net.alerts.on')}</Text>
    </Touchable>
  );
}

/** When the group meets: by the list of nets, or by the calendar for the weekly net. */
function Schedule({ group, now }: { readonly group: string; readonly now: number }) {
  const t = useT();
  const router = useRouter();
  const { hour12 } = useClock();
  // Null until the list has been read, so the weekly net may first show its calendar line and then
  // change to the line of the listed net, which goes first when there is one.
  const net = useGroupNet(group);
  if (net) {
    const open = () => router.push({ pathname: '/nets/[slug]', params: { slug: net.slug } });
    return (
      <Line text={netStateLine(netWhen(net, now), now, hour12, t)}>
        <MiniButton label={t('net.page')} onPress={open} />
      </Line>
    );
  }
  // A group that is neither listed nor the weekly net has no known meeting time and gets no line.
  if (group !== APRS_THURSDAY_GROUP) return null;
  // The same date serves both texts, since changesAt goes with whichever state the window is in
  // now.
  const { live, changesAt } = aprsThursdayWindow(now);
  return <Line text={t(live ? 'net.live' : 'net.closed', { day: weekdayDayMonth(changesAt, true) })} />;
}

/**
 * The text takes the free width and is cut after one line, so a button given as a child keeps its
 * place at the right edge.
 */
function Line({ text, children }: { readonly text: string; readonly children?: ReactNode }) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.row}>
      <Text numberOfLines={1} style={[type.secondary, styles.line]}>
        {text}
      </Text>
      {children}
    </View>
  );
}

/**
 * Later styles win in the list given to the dot: the plain grey stays for a station that is out,
 * the lighter one marks an unknown state, and a member gets one colour, or another when the
 * membership expires soon.
 */
const useStyles = makeStyles(({ colors, stateColors }) => ({
  strip: {
    gap: 5,
    paddingHorizontal: 18,
    paddingBottom: 10,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 28 },
  shrinks: { flexShrink: 1 },
  gap: { flex: 1 },
  line: { flex: 1 },
  dot: { width: 9, height: 9, borderRadius: radius.pill, backgroundColor: colors.neutral500 },
  unknownDot: { backgroundColor: colors.neutral300 },
  inDot: { backgroundColor: stateColors.delivered },
  soonDot: { backgroundColor: colors.brand500 },
  soon: { color: colors.brand700 },
  alerts: { flexDirection: 'row', alignItems: 'center', gap: 5, minHeight: 28 },
  alertsText: { color: colors.neutral700 },
}));
