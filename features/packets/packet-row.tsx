/*
 * Draws one packet of the list: time, origin and marks in a gutter, the packet's line beside it,
 * and below that any copies it is given. The row works out its facts once, in rowFacts, and uses
 * them both for what is drawn and for the label that a screen reader speaks, so that the two
 * agree. In a tight window the gutter moves above the line. The row keeps no state of its own;
 * pressing it passes the packet's address to the opener it was given.
 */
import type { Href } from 'expo-router';
import { Text, View } from 'react-native';
import { decodeWireText, viaIss } from '../../core';
import { type Translate, useT } from '../../foundation/locale/i18n-provider';
import type { Channel } from '../../links/channels/channel';
import { channelTagFor, channelTagsFor } from '../../links/channels/channel-path';
import { baseCallsign } from '../../messaging/thread-routes';
import { type HandledMark, type PacketCopy, packetProvenance, type StoredPacket } from '../../storage';
import {
  fonts,
  HighlightFrame,
  makeStyles,
  ProvenanceBadge,
  radius,
  Touchable,
  useClock,
  useSmallTextScale,
  useTightWindow,
} from '../../ui';
import { brokenAtHops } from './broken-at-hops';
import { copyLine, copyOffsetLabel, heardCount } from './packet-copies';

/** In the order in which rows show them. */
const MARK_LABELS: readonly (readonly [HandledMark, string])[] = [
  ['gate-is', '→IS'],
  ['gate-rf', '→RF'],
  ['digi', 'DIGI'],
  ['kiss-tx', 'KISS'],
];

/** A finger that strays along the list still presses the row that it began on. */
const PRESS_ROOM = { top: 400, bottom: 400, left: 20, right: 20 };

interface PacketRowProps {
  readonly packet: StoredPacket;
  /** The station's call without SSID. */
  readonly identity: string;
  /**
   * Turn a transport's id into the short tag that the gutter shows, for the packet and for each
   * copy.
   */
  readonly channels: readonly Channel[];
  readonly highlighted?: boolean;
  /** To be listed below the packet. */
  readonly copies: readonly PacketCopy[] | null;
  /**
   * Marks the row as the current page for a screen reader. Its background comes after the one for
   * own packets in the style list and so replaces it.
   */
  readonly selected: boolean;
  readonly open: (href: Href) => void;
}

/** One packet as it came: when and by which way, and its whole line. */
export function PacketRow({ packet, identity, channels, highlighted, copies, selected, open }: PacketRowProps) {
  const styles = useStyles();
  const { hour12, clockSeconds } = useClock();
  const t = useT();
  const { id, source, receivedAt, isLocalRF } = packet;
  // Compared without the SSID on either side, so that a packet sent under another SSID of the
  // station's call still counts as its own.
  const own = baseCallsign(source) === identity;
  const line = brokenAtHops(decodeWireText(packet.raw));
  // Searched in the line after decoding and breaking, because the same string is sliced with it
  // below; an index into the raw text might not fit. Without a ">" it is -1: the hint is then the
  // whole line, and the two slices still add up to it.
  const sourceEnd = line.indexOf('>');
  const facts = rowFacts(packet, channels, t);
  const { provenance, tags, marks, iss, heard, error } = facts;
  // A space in the tags means that there are several. The marks then get a line of their own
  // instead of crowding in behind them.
  const marksApart = marks !== '' && tags.includes(' ');
  const tight = useTightWindow();
  // Fixed, so that the lines of all rows begin at the same place. The twelve-hour clock needs more
  // room, and the width grows with the text: 68 at a scale of 1.25 is 85. The scale comes from a
  // hook, so it is read even in a tight window, where the width goes unused.
  const gutterWidth = (hour12 ? 86 : 68) * useSmallTextScale();
  const gutter = tight ? styles.lineAbove : { width: gutterWidth };
  const columns = tight ? null : styles.columns;
  // False in a tight window, which React Native ignores as a style. Without columns the text has
  // no row to fill.
  const main = !tight && styles.main;
  const time = clockSeconds(receivedAt);

  return (
    <Touchable
      role="button"
      aria-label={spokenRow(packet, time, facts, t)}
      accessibilityHint={line.slice(sourceEnd + 1)}
      aria-current={selected ? 'page' : undefined}
      wash
      scaleTo={1}
      pressRetentionOffset={PRESS_ROOM}
      onPress={() => open(`/packet/${id}` as Href)}
      style={[styles.row, own && styles.own, selected && styles.selected]}
    >
      <View style={columns}>
        <View style={gutter}>
          <Text numberOfLines={1} style={styles.time}>
            {time}
          </Text>
          <View style={styles.marks}>
            <ProvenanceBadge value={provenance} size={11} />
            <Text numberOfLines={2} style={styles.tag}>
              {tags}
            </Text>
            {marks !== '' && !marksApart && <Text style={styles.mark}>{marks}</Text>}
            {iss !== '' && <Text style={styles.mark}>{iss}</Text>}
          </View>
          {marksApart && <Text style={styles.mark}>{marks}</Text>}
          {heard !== '' && <Text style={styles.tag}>{heard}</Text>}
        </View>
        <View style={main}>
          <Text style={[styles.line, !isLocalRF && styles.muted]}>
            <Text style={[styles.source, own && styles.ownSource]}>{line.slice(0, sourceEnd)}</Text>
            {line.slice(sourceEnd)}
          </Text>
          {error !== '' && <Text style={styles.error}>{error}</Text>}
        </View>
      </View>
      {copies?.map((copy) => (
        <View key={copy.id} style={columns}>
          <View style={[gutter, styles.marks]}>
            <Text style={styles.tag}>{copyOffsetLabel(copy.receivedAt - receivedAt)}</Text>
            <ProvenanceBadge value={copy.isLocalRF ? 'rf' : 'internet'} size={10} />
            <Text numberOfLines={1} style={styles.tag}>
              {channelTagFor(channels, copy.transportId)}
            </Text>
          </View>
          <Text style={[styles.line, main, styles.muted]}>{brokenAtHops(decodeWireText(copyLine(packet, copy)))}</Text>
        </View>
      ))}
      {highlighted && <HighlightFrame />}
    </Touchable>
  );
}

/**
 * Works out what drawing and speaking share. Whatever doesn't apply is an empty string and not
 * null, so the row can test against '' and the spoken label can filter it out.
 */
function rowFacts(packet: StoredPacket, channels: readonly Channel[], t: Translate) {
  const { dataTypeId, errors, handled, path } = packet;
  const heard = heardCount(packet);
  const [firstError] = errors;
  // The two data type identifiers of Mic-E packets in APRS. They only decide whether an error text
  // gets its prefix.
  const isMicE = dataTypeId === '`' || dataTypeId === "'";
  // Marks follow the order of MARK_LABELS and not that of handled: a packet with digi before
  // gate-is still shows "→IS DIGI". The heard text is left out at 0, when nothing has repeated the
  // packet.
  return {
    provenance: packetProvenance(packet),
    tags: channelTagsFor(channels, packet),
    marks: MARK_LABELS.filter(([mark]) => handled.includes(mark))
      .map(([, label]) => label)
      .join(' '),
    iss: viaIss(path) ? t('packets.viaIss') : '',
    heard: heard > 0 ? t('packets.heardTimes', { count: heard }) : '',
    // The decoder's own words, which are English in every language.
    error: firstError === undefined ? '' : (isMicE ? 'MIC-E · ' : '') + firstError.toUpperCase(),
  };
}

/**
 * Joins the facts with commas and drops the empty ones, so no pause is spoken for something
 * missing. The error is read as the decoder wrote it, without the capitals and the prefix that the
 * drawn row adds.
 */
function spokenRow(
  { source, type, errors }: StoredPacket,
  time: string,
  { provenance, tags, marks, iss, heard }: ReturnType<typeof rowFacts>,
  t: Translate,
): string {
  // An unknown origin is left unsaid; the other values each pick their own spoken text.
  const heardBy = provenance === 'unknown' ? '' : t(`a11y.heard.${provenance}`);
  return [source, type, time, heardBy, tags, marks, iss, heard, errors[0]].filter(Boolean).join(', ');
}

/**
 * The line style is cast to object because overflowWrap is a web property that React Native's text
 * styles don't list. It lets a long packet without spaces break inside its column.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  row: {
    paddingHorizontal: 12,
    paddingVertical: 7,
    gap: 5,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  own: { backgroundColor: colors.brand100 },
  selected: { backgroundColor: colors.brand200 },
  columns: { flexDirection: 'row', gap: 10 },
  lineAbove: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
  time: { ...type.packet, color: colors.neutral700 },
  marks: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 4 },
  tag: { ...type.data, fontSize: 9.5, lineHeight: 13 },
  mark: { fontFamily: fonts.monoSemi, fontSize: 9.5, lineHeight: 13, color: colors.brand700 },
  main: { flex: 1, minWidth: 0 },
  line: { ...type.packet, overflowWrap: 'anywhere' } as object,
  muted: { color: colors.neutral700 },
  source: { fontFamily: fonts.monoSemi, color: colors.text },
  ownSource: { color: colors.brand700 },
  error: {
    alignSelf: 'flex-start',
    marginTop: 3,
    paddingHorizontal: 6,
    paddingVertical: 1,
    borderRadius: radius.chip,
    fontFamily: fonts.monoSemi,
    fontSize: 9,
    lineHeight: 13,
    color: stateColors.failed,
    backgroundColor: stateColors.failedSubtle,
  },
}));
