/*
 * Shows a sheet with a search field, a count and rows of symbols under category headings, and
 * reports the row that is pressed. The query lives in SymbolPicker and goes through
 * groupedSymbols; the groups then feed both the count and SymbolRows. A press travels back from
 * SymbolRow through pick to the caller. SymbolRows keeps its own state one level lower, so that
 * starts afresh with each mount, while the query lasts as long as the picker stays mounted.
 */
import { startTransition, useEffect, useMemo, useState } from 'react';
import { ScrollView, Text, TextInput, View } from 'react-native';
import { useT } from '../foundation/locale/i18n-provider';
import { CloseButton } from './action-icon';
import { IconSearch } from './icons';
import { Sheet } from './overlays/sheet';
import { mouseFirst } from './screen-hooks';
import { SymbolGlyph } from './symbol-glyph';
import { categoryLabel, groupedSymbols, overlayCharacter, type SymbolEntry, type SymbolGroup } from './symbols';
import { fonts, makeStyles, radius, useTheme } from './theme';
import { Touchable } from './touchable';

interface SymbolPickerProps {
  /** The picker stays in place while this changes, and so remembers what was searched for. */
  readonly visible: boolean;
  /** The symbol in use. */
  readonly selected?: { readonly table: string; readonly code: string };
  readonly onClose: () => void;
  /** Called before `onClose`. The entry never carries an overlay. */
  readonly onPick: (symbol: SymbolEntry) => void;
}

/** All symbols of both tables, to search and to choose from. */
export function SymbolPicker({ visible, selected, onClose, onPick }: SymbolPickerProps) {
  const styles = useStyles();
  const { type, colors } = useTheme();
  const t = useT();
  // Kept exactly as typed, spaces included, since it is also the field's value. The search trims
  // its own copy.
  const [query, setQuery] = useState('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: another language has other names to search
  const groups = useMemo(() => groupedSymbols(query), [query, t]);
  // A symbol has one category, so none is counted twice: "car" gives 2 in English. Zero brings up
  // the message that nothing matches.
  const count = useMemo(() => groups.reduce((sum, group) => sum + group.symbols.length, 0), [groups]);

  // Every choice closes the sheet, even a press on the symbol already in use.
  function pick(symbol: SymbolEntry) {
    onPick(symbol);
    onClose();
  }

  // keyboardShouldPersistTaps lets a row take the first press while the keyboard is up. Otherwise
  // that press would only put the keyboard away.
  return (
    <Sheet visible={visible} onClose={onClose} label={t('symbolPicker.title')} keyboard padBottom={false} style={TALL}>
      <View style={styles.header}>
        <Text style={[type.navTitle, styles.rest]}>{t('symbolPicker.title')}</Text>
        <CloseButton onPress={onClose} />
      </View>
      <View style={styles.searchRow}>
        <View style={styles.rest}>
          <TextInput
            value={query}
            onChangeText={setQuery}
            placeholder={t('symbolPicker.search')}
            placeholderTextColor={colors.neutral600}
            aria-label={t('symbolPicker.search')}
            autoCapitalize="none"
            autoCorrect={false}
            autoFocus={mouseFirst()}
            style={styles.search}
          />
          <View style={styles.searchIcon} pointerEvents="none">
            <IconSearch />
          </View>
        </View>
        <Text style={styles.count}>{count}</Text>
      </View>
      <ScrollView style={styles.rest} contentContainerStyle={styles.list} keyboardShouldPersistTaps="handled">
        {count === 0 && <Text style={[type.secondary, styles.noMatch]}>{t('search.noMatch', { query })}</Text>}
        <SymbolRows groups={groups} selected={selected} onPick={pick} />
      </ScrollView>
    </Sheet>
  );
}

/** As many groups as any window has room for. The others follow in idle moments, so that the sheet opens at once. */
const FIRST_GROUPS = 2;

/** On its own, so that a closed picker makes no rows. */
function SymbolRows({
  groups,
  selected,
  onPick,
}: Pick<SymbolPickerProps, 'selected' | 'onPick'> & { readonly groups: readonly SymbolGroup[] }) {
  const styles = useStyles();
  const { type } = useTheme();
  const [opened, setOpened] = useState(false);
  // Runs once, after the first groups are on screen. As a transition the larger render can be
  // interrupted, so typing doesn't wait for it.
  useEffect(() => startTransition(() => setOpened(true)), []);
  // With an empty query the first pass draws vehicles and persons, 16 + 6 = 22 rows of 147. A
  // search that leaves two groups or fewer is complete at once.
  const shown = opened ? groups : groups.slice(0, FIRST_GROUPS);
  // Entries carry only "/" or "\\", so an overlay has to become "\\" before the comparison: "S"
  // with "#" marks the row of "\\" with "#". With nothing selected this is undefined and matches
  // no row.
  const table = selected && (overlayCharacter(selected.table) === null ? selected.table : '\\');
  // The row key needs the table as well as the code, because many codes, such as ">", stand in
  // both tables.
  return shown.map(({ category, symbols }) => (
    <View key={category}>
      <Text role="heading" aria-level={2} style={[type.sectionLabel, styles.category]}>
        {categoryLabel(category)}
      </Text>
      {symbols.map((symbol) => (
        <SymbolRow
          key={`${symbol.table}${symbol.code}`}
          symbol={symbol}
          inUse={symbol.table === table && symbol.code === selected?.code}
          onPick={onPick}
        />
      ))}
    </View>
  ));
}

interface SymbolRowProps {
  readonly symbol: SymbolEntry;
  readonly inUse: boolean;
  readonly onPick: (symbol: SymbolEntry) => void;
}

function SymbolRow({ symbol, inUse, onPick }: SymbolRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Table and code show as one string, with the keywords after a dot where there are any: "/> ·
  // auto mobile vehicle", but only "\>" for the alternate car.
  const { table, code, label, keywords } = symbol;
  return (
    <Touchable role="button" wash onPress={() => onPick(symbol)} style={[styles.row, inUse && styles.inUse]}>
      <View style={styles.symbol}>
        <SymbolGlyph table={table} code={code} size={22} />
      </View>
      <View style={styles.rest}>
        <Text style={type.bodyStrong}>{label}</Text>
        <Text style={styles.code}>{`${table}${code}${keywords ? ` · ${keywords}` : ''}`}</Text>
      </View>
      {inUse && <Text style={styles.inUseMark}>{t('symbolPicker.inUse')}</Text>}
    </Touchable>
  );
}

/**
 * The list takes the height that the header and search row leave over, so the sheet needs a height
 * of its own.
 */
const TALL = { height: '82%' } as const;

/**
 * The search icon lies over the field, 12 from its left edge, and the field's left padding of 35
 * keeps the text clear of it. Change the two together.
 */
const useStyles = makeStyles(({ colors }) => ({
  rest: { flex: 1 },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  searchRow: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  search: {
    height: 40,
    paddingVertical: 0,
    paddingLeft: 35,
    paddingRight: 12,
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surface,
    fontFamily: fonts.body,
    fontSize: 13.5,
    color: colors.text,
  },
  searchIcon: { position: 'absolute', left: 12, top: 0, bottom: 0, justifyContent: 'center' },
  count: { fontFamily: fonts.monoSemi, fontSize: 11, color: colors.neutral600 },
  list: { paddingBottom: 24 },
  noMatch: { padding: 16 },
  category: { paddingHorizontal: 16, paddingTop: 12, paddingBottom: 4 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  inUse: { backgroundColor: colors.brand100 },
  symbol: {
    width: 30,
    height: 30,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.chip + 2,
    backgroundColor: colors.surface,
  },
  code: { marginTop: 1, fontFamily: fonts.mono, fontSize: 10.5, color: colors.neutral600 },
  inUseMark: { fontFamily: fonts.monoSemi, fontSize: 9.5, color: colors.brand700 },
}));
