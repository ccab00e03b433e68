/*
 * Searches the stored messages while the user types and lists the hits, inbox first and archived
 * ones after. The typed text is the screen's own state; a hook waits for a pause, asks the engine
 * and gives null until the answer is in. From the length of the trimmed text and that answer the
 * screen picks a hint to type more, a sign of searching, a note of no match, or the results. The
 * same trimmed query goes on to the rows, where it is marked in the message text, and a press on a
 * row opens its thread.
 */
import { type Href, useLocalSearchParams } from 'expo-router';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { relativeAge } from '../../foundation/format-time';
import { useT } from '../../foundation/i18n-provider';
import { threadRowRoute } from '../../messaging/thread-routes';
import { look } from '../../native/look';
import type { Message, SearchHit } from '../../storage';
import {
  BackButton,
  Callsign,
  goBack,
  LongList,
  makeStyles,
  Panel,
  pushRow,
  routeParam,
  SearchBox,
  Touchable,
  useTheme,
} from '../../ui';

/**
 * Counted after trimming, so "a " is one character and asks for nothing. The screen's hint and the
 * request both go by this number; if they differed, a query too short to be sent would show as
 * searching without end.
 */
const SHORTEST_QUERY = 2;
/**
 * Each change of the text starts this wait anew. Five letters typed 100 ms apart make one request,
 * 220 ms after the last of them.
 */
const TYPING_PAUSE_MS = 220;

/** Finds messages among all that were ever stored. */
export function SearchScreen() {
  const styles = useStyles();
  const t = useT();
  const insets = useSafeAreaInsets();
  // The route's text only fills the box at first. From then on the state leads, and typing doesn't
  // change the route.
  const [typed, setTyped] = useState(routeParam(useLocalSearchParams().text));
  const query = typed.trim();
  const found = useFound(typed);
  return (
    <View style={[styles.screen, { paddingTop: insets.top }]}>
      <View style={styles.header}>
        <BackButton onPress={goBack} />
        <SearchBox value={typed} onChange={setTyped} label={t('search.placeholder')} autoFocus />
      </View>
      {query.length < SHORTEST_QUERY ? (
        <Hint>{t('search.hint')}</Hint>
      ) : found === null ? (
        <Hint>{t('search.searching')}</Hint>
      ) : found.length === 0 ? (
        <Hint>{t('search.noMatch', { query })}</Hint>
      ) : (
        <Results found={found} query={query} />
      )}
    </View>
  );
}

function Hint({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  return (
    <Text role="status" style={styles.hint}>
      {children}
    </Text>
  );
}

/** What the station found, asked once typing pauses; null until it has answered. */
function useFound(typed: string): readonly SearchHit[] | null {
  const searchGrouped = useEngineValue((engine) => engine.searchGrouped);
  // Not read inside the effect, but listed among its dependencies, so the query is asked again
  // when readiness changes while the text stays the same.
  const ready = useEngineValue((engine) => engine.ready);
  const [found, setFound] = useState<readonly SearchHit[] | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a station that wasn't ready has found nothing
  useEffect(() => {
    // Drops the hits of the former text at once. Without this they would stand under the new
    // query, with its letters marked in them, until the next answer came. A query that is too
    // short also ends here, with null.
    setFound(null);
    const query = typed.trim();
    if (query.length < SHORTEST_QUERY) return;
    // Belongs to one run of the effect. Clearing the timer stops a request that hasn't been sent,
    // but one under way can't be called back, so its answer is ignored instead. Otherwise a slow
    // answer for "ab" could replace the one for "abc".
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

interface ResultsProps {
  readonly found: readonly SearchHit[];
  readonly query: string;
}

/** A text heads the messages below it. */
type ResultLine = string | Message;

function Results({ found, query }: ResultsProps) {
  const styles = useStyles();
  const t = useT();
  // Flattens both groups into one list, as the list component takes rows and not sections. Three
  // hits of which one is archived give five lines: the inbox label with count 2, its two messages,
  // the archived label with count 1, its message. A group without hits leaves out its label too.
  // Within a group the order of the answer is kept.
  const lines = useMemo<readonly ResultLine[]>(() => {
    const group = (archived: boolean, label: 'search.inInbox' | 'search.inArchived') => {
      const messages = found.filter((hit) => hit.archived === archived).map(({ message }) => message);
      return messages.length === 0 ? [] : [t(label, { count: messages.length }), ...messages];
    };
    return [...group(false, 'search.inInbox'), ...group(true, 'search.inArchived')];
  }, [found, t]);
  // The answer belongs to the query, so both change together.
  const renderLine = useMemo(
    () => (line: ResultLine) =>
      typeof line === 'string' ? <GroupLabel label={line} /> : <ResultRow message={line} query={query} />,
    [query],
  );
  return (
    <Panel style={styles.results}>
      <LongList data={lines} keyOf={keyOfLine} renderRow={renderLine} rowHeight={64} />
    </Panel>
  );
}

/**
 * A label has no id, so its text is the key. That holds because there are at most two labels and
 * they are worded apart.
 */
function keyOfLine(line: ResultLine): string {
  return typeof line === 'string' ? line : line.id;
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

/**
 * The failed style is added only for a message in that state, so other rows carry no bar.
 */
function ResultRow({ message, query }: { readonly message: Message; readonly query: string }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { threadId, peer, direction, text, createdAt, state } = message;
  return (
    <Touchable
      role="link"
      wash
      scaleTo={1}
      onPress={() => pushRow(threadRowRoute(threadId) as Href)}
      style={[styles.row, state === 'failed' && styles.failed]}
    >
      <View style={styles.top}>
        <Callsign value={peer} size={13} />
        <Text style={[type.caption, styles.direction]}>
          {t(direction === 'out' ? 'search.youSent' : 'search.received')}
        </Text>
        <Text style={type.monoStrong}>{relativeAge(createdAt)}</Text>
      </View>
      <Highlighted text={text} query={query} />
    </Touchable>
  );
}

/** The text with the first place marked that holds the query; a message can also be found by its callsign. */
function Highlighted({ text, query }: { readonly text: string; readonly query: string }) {
  const styles = useStyles();
  const { type } = useTheme();
  // Both sides are lowered for the comparison, while the pieces are cut from the text as it was
  // written. For "Meet at Noon" and "noon" the start is 8 and the end 12, which gives "Meet at ",
  // the marked "Noon" and an empty rest.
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

/**
 * The direction text takes the width left over in a row's top line, which pushes the age to the
 * far edge.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  header: { flexDirection: 'row', alignItems: 'center', gap: 14, paddingHorizontal: 18, paddingVertical: 12 },
  hint: { ...type.body, color: colors.neutral700, paddingHorizontal: 24, paddingVertical: 20 },
  results: { marginBottom: 14 },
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
  direction: { flex: 1 },
  match: { backgroundColor: colors.brand200, color: colors.brand700 },
}));
