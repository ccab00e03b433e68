/*
 * Shows a search box and, below it, either one line of status or the messages found. The typed
 * text is the screen's own state; `useFound` turns it into an answer, and the length of the text
 * together with that answer decides which of the four views appears. Only an answer with hits
 * mounts `Results`, which lays the lines out in a long list.
 */
import { useLocalSearchParams } from 'expo-router';
import { type ReactNode, useCallback, useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { SearchHit } from '../../../storage';
import { BackButton, goBack, LongList, makeStyles, Panel, pushRow, routeParam, SearchBox } from '../../../ui';
import { keyOfLine, type ResultLine, ResultLineRow, SHORTEST_QUERY, useFound, useResultLines } from './search-results';

/** Finds messages among all that were ever stored. */
export function SearchScreen() {
  const styles = useStyles();
  const t = useT();
  const insets = useSafeAreaInsets();
  // The route's text fills the box on the first render only, as when the conversation list hands
  // over what was typed there; after that the state leads.
  const [typed, setTyped] = useState(routeParam(useLocalSearchParams().text));
  // Its length is checked before `found`, because `found` is null for a short text too and would
  // otherwise read as a search under way.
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

/**
 * The status role lets a screen reader announce the change from hint to searching to no match.
 */
function Hint({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  return (
    <Text role="status" style={styles.hint}>
      {children}
    </Text>
  );
}

interface ResultsProps {
  readonly found: readonly SearchHit[];
  readonly query: string;
}

/**
 * Stays mounted from one non-empty answer to the next only if no null comes between; `useFound`
 * sets null on each change of text, so a new query starts a new list.
 */
function Results({ found, query }: ResultsProps) {
  const styles = useStyles();
  // The answer belongs to the query, so both change together.
  const renderLine = useCallback(
    (line: ResultLine) => <ResultLineRow line={line} query={query} open={pushRow} />,
    [query],
  );
  return (
    <Panel style={styles.results}>
      <LongList data={useResultLines(found)} keyOf={keyOfLine} renderRow={renderLine} rowHeight={64} />
    </Panel>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  header: { flexDirection: 'row', alignItems: 'center', gap: 14, paddingHorizontal: 18, paddingVertical: 12 },
  hint: { ...type.body, color: colors.neutral700, paddingHorizontal: 24, paddingVertical: 20 },
  results: { marginBottom: 14 },
}));
