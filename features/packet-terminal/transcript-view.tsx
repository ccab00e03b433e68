/*
 * Draws the lines of a packet session or a kept transcript in a scroll area that follows its end.
 * Each line is worked out here into plain strings, with its day heading and time, and then handed
 * to a memoized row. A long transcript starts with its latest lines and gets the earlier ones
 * afterwards. Text that the other station hasn't finished comes last, as a row without a time.
 */
import { memo, useRef } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { dayDividerLabel } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { FollowingScroll } from '../../native/following-scroll';
import type { FollowingScrollHandle } from '../../native/following-scroll/api';
import { fonts, makeStyles, useClock, useShared } from '../../ui';
import { Divider, useCompletedLater } from '../messages/conversation/message-list';
import type { PacketLine } from '../packet-sessions/packet-session';
import { noteText } from '../packet-sessions/transcript-text';
import { showsTime, startsDay } from './line-times';

/** More than any window shows. */
const LINES_AT_ONCE = 100;

interface TranscriptProps {
  readonly remote: string;
  readonly lines: readonly PacketLine[];
  /** What the other station hasn't ended with a line end, such as the question of a mailbox. */
  readonly pending?: string;
  readonly scroll?: React.RefObject<FollowingScrollHandle | null>;
}

/** What was said in a session, read from its end. */
export function Transcript({ remote, lines, pending = '', scroll }: TranscriptProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  // Hooks can't be called conditionally, so this handle exists even when the parent passes its
  // own; it is used only when none comes in.
  const own = useRef<FollowingScrollHandle>(null);
  const { clock, hour12 } = useClock();
  const withTimes = useEngineValue(({ config }) => config.packetLineTimes);
  // Until the hook gives true, only the last 100 lines are drawn: 250 lines start at index 150,
  // and 40 lines at 0.
  const first = useCompletedLater(true) ? 0 : Math.max(0, lines.length - LINES_AT_ONCE);
  // The 12-hour clock needs the wider column. A width of 0 makes the rows leave the column out
  // altogether.
  const timeWidth = withTimes ? (hour12 ? 62 : 42) : 0;

  return (
    <View style={[shared.column, styles.area]}>
      <FollowingScroll
        ref={scroll ?? own}
        label={t('packetTerminal.shareTitle', { remote })}
        contentStyle={styles.content}
        smooth={false}
        onFollowing={() => {}}
      >
        {lines.slice(first).map((line, row) => {
          // The place in the whole list, not in the slice. With it the keys stay the same when
          // earlier lines are added in front, and the day and time checks can look at neighbours
          // that aren't drawn yet.
          const index = first + row;
          return (
            <Line
              key={index}
              from={line.from}
              text={line.from === 'note' ? `*** ${noteText(line.note, remote, t)}` : line.text}
              day={startsDay(lines, index) ? dayDividerLabel(line.at) : null}
              time={withTimes && showsTime(lines, index) ? clock(line.at) : ''}
              timeWidth={timeWidth}
            />
          );
        })}
        {pending !== '' && <Line from="them" text={pending} day={null} time="" timeWidth={timeWidth} />}
      </FollowingScroll>
    </View>
  );
}

interface LineProps {
  readonly from: PacketLine['from'];
  readonly text: string;
  /** The heading of the day that begins with it. */
  readonly day: string | null;
  readonly time: string;
  readonly timeWidth: number;
}

/**
 * The props are strings, numbers or null, so the shallow comparison of `memo` holds and a new line
 * doesn't redraw all the others. Passing an object or a function would undo that.
 */
const Line = memo(function Line({ from, text, day, time, timeWidth }: LineProps) {
  const styles = useStyles();
  return (
    <>
      {day !== null && <Divider>{day}</Divider>}
      <View style={styles.row}>
        {timeWidth > 0 && <Text style={[styles.time, { width: timeWidth }]}>{time}</Text>}
        <Text selectable style={[styles.line, styles[from]]}>
          {/* Browsers give an empty line no height, and paragraphs would run together. */}
          {text || ' '}
        </Text>
      </View>
    </>
  );
});

/**
 * `them`, `me` and `note` are looked up by the `from` of a line, so their names must match its
 * values. The growing `content` is aligned to its end, which puts a short transcript at the
 * bottom.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  area: { flex: 1, minHeight: 0 },
  content: { flexGrow: 1, justifyContent: 'flex-end', paddingHorizontal: 18, paddingBottom: 8 },
  row: { flexDirection: 'row', alignItems: 'baseline' },
  time: { ...type.data, fontSize: 10.5, lineHeight: 19 },
  line: { flex: 1, minWidth: 0, fontFamily: fonts.mono, fontSize: 13, lineHeight: 19 },
  them: { color: colors.text },
  me: { color: colors.brand700 },
  note: { fontSize: 11.5, color: colors.neutral700 },
}));
