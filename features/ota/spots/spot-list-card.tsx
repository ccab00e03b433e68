/*
 * Shows one question to a gateway and what came back for it. Rows that could be read go into
 * SpotTable, with their raw text repeated below; what else the gateway said is in `notes`. Until
 * there is either, a line tells how long ago the question was asked. The send status at the end
 * belongs to the question itself and gets the whole conversation as its thread.
 */
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import type { Message } from '../../../storage';
import { Callsign, fonts, makeStyles, Touchable, useClock, useCopied, useShared, useTheme } from '../../../ui';
import { SendStatus } from '../../delivery/send-status';
import { BotLines } from '../../services/bots/request-result';
import type { SpotList, SpotListRow } from './spots';

const COPIED_MS = 1600;

/**
 * These names are also keys of the styles, which gives a heading the same width as the cells below
 * it. The cells themselves are written out one by one in SpotTable, so a new column needs a
 * heading, a style and a cell there, in the same order.
 */
const COLUMNS = ['call', 'reference', 'frequency', 'mode'] as const;
const HEADS: Readonly<Record<(typeof COLUMNS)[number], MessageKey>> = {
  call: 'repeat.tableCall',
  reference: 'spots.cell.reference',
  frequency: 'repeat.tableFreq',
  mode: 'spots.cell.mode',
};

interface SpotListCardProps {
  readonly list: SpotList;
  /** The conversation with the gateway. */
  readonly messages: readonly Message[];
  /**
   * Only for the age of a question without an answer; the heading shows `askedAt` as a time.
   */
  readonly now: number;
}

/** Who a gateway said is on the air. */
export function SpotListCard({ list, messages, now }: SpotListCardProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { dayClock } = useClock();
  // `spots` and `notes` are independent, and both can be filled. A reply that gives notes but no
  // rows still counts as an answer, so the line about waiting needs both to be empty.
  const { asked, askedAt, spots, notes, query } = list;
  return (
    <View style={shared.block}>
      <View style={styles.head}>
        <Text style={styles.asked}>{asked}</Text>
        <Text style={type.caption}>{dayClock(askedAt)}</Text>
      </View>
      {spots.length > 0 && <SpotTable spots={spots} />}
      <BotLines lines={notes} />
      {spots.length === 0 && notes.length === 0 && (
        <Text style={type.secondary}>{t('bot.noReplyYetHalfMinute', { age: relativeAgePhrase(askedAt, now) })}</Text>
      )}
      <BotLines label={t('bot.asReceived')} lines={spots.map(({ raw }) => raw)} />
      <SendStatus message={query} label={t('spots.label.list')} thread={messages} />
    </View>
  );
}

/** A press copies the frequency. */
function SpotTable({ spots }: { readonly spots: readonly SpotListRow[] }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // One value for the whole table: null shows the hint to press, otherwise the line below the rows
  // names the copied frequency.
  const [copied, copy] = useCopied(COPIED_MS);
  return (
    <View>
      <View style={styles.row}>
        {COLUMNS.map((column) => (
          <Text key={column} style={[styles.title, styles[column]]}>
            {t(HEADS[column])}
          </Text>
        ))}
      </View>
      {spots.map(({ callsign, reference, frequency, mode, raw }) => (
        <Touchable
          key={raw}
          role="button"
          wash
          scaleTo={1}
          style={[styles.row, styles.ruled]}
          onPress={() => copy(frequency)}
        >
          <View style={styles.call}>
            <Callsign value={callsign} size={12} />
          </View>
          <Text numberOfLines={1} style={[styles.text, styles.reference]}>
            {reference}
          </Text>
          <Text numberOfLines={1} style={[styles.text, styles.frequency]}>
            {frequency}
          </Text>
          <Text numberOfLines={1} style={[styles.text, styles.mode]}>
            {mode}
          </Text>
        </Touchable>
      ))}
      <Text style={[type.caption, styles.note]}>
        {copied === null ? t('spots.onAirTapToCopy') : t('repeat.copiedFrequency', { frequency: copied })}
      </Text>
    </View>
  );
}

/**
 * The columns share the width as 5, 5, 4 and 2 parts of 16, after three gaps of 8. A row 344 wide
 * leaves 320, which makes 100, 100, 80 and 40. In a cell the column's style comes after `text`, so
 * that the frequency's heavier font replaces the plain one.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  head: { flexDirection: 'row', alignItems: 'baseline', gap: 12 },
  asked: { flex: 1, fontFamily: fonts.monoSemi, fontSize: 14, color: colors.text },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingVertical: 9 },
  ruled: { borderTopWidth: 1, borderTopColor: colors.dividerSoft },
  title: type.dataStrong,
  text: { fontFamily: fonts.mono, fontSize: 12, color: colors.text },
  call: { flex: 5, minWidth: 0 },
  reference: { flex: 5 },
  frequency: { flex: 4, textAlign: 'right', fontFamily: fonts.monoSemi },
  mode: { flex: 2, textAlign: 'right' },
  note: { marginTop: 6 },
}));
