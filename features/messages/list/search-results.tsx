/*
 * Turns typed text into the lines of a search result and draws them. `useFound` asks the engine
 * after a pause and holds the answer, `useResultLines` splits it into headed groups, and
 * `ResultLineRow` draws a heading or a message that links into its conversation. The search screen
 * and the conversation list both use these pieces, passing the same text to the hook and, trimmed,
 * to the rows that mark it.
 */
import type { Href } from 'expo-router';
import { useEffect, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { relativeAge } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { messageInThreadHref } from '../../../messaging/thread-routes';
import { look } from '../../../native/look';
import type { Message, SearchHit } from '../../../storage';
import { Callsign, makeStyles, Touchable, useNow, useTheme } from '../../../ui';

/**
 * Counted after trimming. Callers compare with it too, since `useFound` gives null both for a text
 * that is too short and for an answer still awaited.
 */
export const SHORTEST_QUERY = 2;
/**
 * Counted anew from each change: "ab" followed 100 ms later by "abc" asks for "abc" alone.
 */
const TYPING_PAUSE_MS = 220;
const NOTHING_FOUND: readonly SearchHit[] = [];

/** What the station found, asked once typing pauses; null until it has answered. */
export function useFound(typed: string): readonly SearchHit[] | null {
  const searchGrouped = useEngineValue((engine) => engine.searchGrouped);
  // The effect doesn't read this; as a dependency it makes the same text be asked again when the
  // engine's readiness changes.
  const ready = useEngineValue((engine) => engine.ready);
  const [found, setFound] = useState<readonly SearchHit[] | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a station that wasn't ready has found nothing
  useEffect(() => {
    // Drops the former answer at once, so that hits for the old text don't stand under the new one
    // during the pause.
    setFound(null);
    const query = typed.trim();
    if (query.length < SHORTEST_QUERY) return;
    // Belongs to this run of the effect alone. Clearing the timer stops a question that hasn't
    // been asked yet; for one already on its way the cleanup turns this off, and its late answer
    // is ignored.
    let wanted = true;
    const keep = (answer: readonly SearchHit[]) => {
      if (wanted) setFound(answer);
    };
    const timer = setTimeout(() => detached('search.searchGrouped', searchGrouped(query).then(keep)), TYPING_PAUSE_MS);
    return () => {
      wanted = false;
      clearTimeout(timer);
    };
  }, [typed, ready, searchGrouped]);
  return found;
}

/** A text heads the messages below it. */
export type ResultLine = string | Message;

/** The messages that were found, those of archived conversations apart. */
export function useResultLines(found: readonly SearchHit[] | null): readonly ResultLine[] {
  const t = useT();
  return useMemo(() => {
    const hits = found ?? NOTHING_FOUND;
    // A heading appears only where it has messages. Three hits, one of them archived, give five
    // lines: a heading with count 2, two messages, a heading with count 1, one message. Within a
    // group the order of the hits is kept.
    const group = (archived: boolean, label: 'search.inInbox' | 'search.inArchived') => {
      const messages = hits.filter((hit) => hit.archived === archived).map(({ message }) => message);
      return messages.length === 0 ? [] : [t(label, { count: messages.length }), ...messages];
    };
    return [...group(false, 'search.inInbox'), ...group(true, 'search.inArchived')];
  }, [found, t]);
}

/**
 * A heading has no id, so its text is its key; there are at most two, made from different labels.
 */
export function keyOfLine(line: ResultLine): string {
  return typeof line === 'string' ? line : line.id;
}

interface ResultLineRowProps {
  readonly line: ResultLine;
  readonly query: string;
  readonly open: (href: Href) => void;
}

export function ResultLineRow({ line, query, open }: ResultLineRowProps) {
  return typeof line === 'string' ? (
    <GroupLabel label={line} />
  ) : (
    <ResultRow message={line} query={query} open={open} />
  );
}

function GroupLabel({ label }: { readonly label: string }) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.group}>
      <Text role="heading" aria-level={2} style={type.sectionLabel}>
        {label}
      </Text>
    </View>
  );
}

interface ResultRowProps extends Omit<ResultLineRowProps, 'line'> {
  readonly message: Message;
}

/**
 * One hit as a link to the message's place in its conversation. An email address is cut to one
 * line, while other peers are drawn as callsigns. A message that failed to go out is marked with a
 * bar at the row's edge.
 */
function ResultRow({ message, query, open }: ResultRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { kind, peer, direction, text, createdAt, state } = message;
  return (
    <Touchable
      role="link"
      wash
      scaleTo={1}
      onPress={() => open(messageInThreadHref(message))}
      style={[styles.row, state === 'failed' && styles.failed]}
    >
      <View style={styles.top}>
        {kind === 'email' ? (
          <Text numberOfLines={1} style={styles.address}>
            {peer}
          </Text>
        ) : (
          <Callsign value={peer} size={13} />
        )}
        <Text style={[type.caption, styles.direction]}>
          {t(direction === 'out' ? 'search.youSent' : 'search.received')}
        </Text>
        <Text style={type.dataStrong}>{relativeAge(createdAt, useNow(true))}</Text>
      </View>
      <Highlighted text={text} query={query} />
    </Touchable>
  );
}

/** The text with the first place marked that holds the query; a message can also be found by its callsign. */
function Highlighted({ text, query }: { readonly text: string; readonly query: string }) {
  const styles = useStyles();
  const { type } = useTheme();
  // The place is sought in lower case but cut from the text as written: "wor" in "Hello World"
  // starts at 6 and ends at 9, so "Wor" is marked with its capital kept.
  const start = text.toLowerCase().indexOf(query.toLowerCase());
  if (start < 0) return <Text style={type.body}>{text}</Text>;
  const end = start + query.length;
  return (
    <Text style={type.body}>
      {text.slice(0, start)}
      <Text style={styles.match}>{text.slice(start, end)}</Text>
      {text.slice(end)}
    </Text>
  );
}

const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  group: { paddingHorizontal: 16, paddingTop: 16, paddingBottom: 8 },
  row: {
    gap: 3,
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderTopWidth: 1,
    borderTopColor: colors.dividerSoft,
  },
  failed: look.bar(stateColors.failed, 3),
  top: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  address: { ...type.callsign, maxWidth: '60%', fontSize: 13 },
  direction: { flex: 1 },
  match: { backgroundColor: colors.brand200, color: colors.brand700 },
}));
