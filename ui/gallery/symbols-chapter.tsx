/*
 * Draws both symbol tables in full, then a handful of overlays and an empty code, to show what the
 * glyph does with each. The row at the top opens the picker, and the symbol picked there comes
 * back as the status of that row.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { NavRow } from '../settings/rows';
import { SymbolGlyph } from '../symbol-glyph';
import { SymbolPicker } from '../symbol-picker';
import { symbolLabel } from '../symbols';
import { makeStyles, useTheme } from '../theme';
import { Chapter, Specimens } from './chapter';

/**
 * The printable ASCII characters without the space: index 0 gives 0x21, which is '!', and index 93
 * gives 0x7E, which is '~'.
 */
const CODES = Array.from({ length: 94 }, (_, index) => String.fromCharCode(0x21 + index));
/**
 * Each string is taken apart into its two characters: 'S#' gives the table 'S' and the code '#'.
 * Joined again they form the React key, so no pair may appear twice.
 */
const OVERLAYS = ['S#', 'I&', 'R&', 'E0', 'D>', '3>', 'T^', 'Zu', 'Qv', 'Wa', 'Mn', '4k', 'Ls', 'Yc', '#W', 'i-'];

export function SymbolsChapter() {
  const styles = useStyles();
  const { type } = useTheme();
  const [picking, setPicking] = useState(false);
  const [chosen, setChosen] = useState({ table: 'S', code: '#' });
  return (
    <Chapter>
      <NavRow title="Symbol" status={symbolLabel(chosen.table, chosen.code)} onPress={() => setPicking(true)} />
      <SymbolPicker visible={picking} selected={chosen} onClose={() => setPicking(false)} onPick={setChosen} />
      {['/', '\\'].map((table) => (
        <Specimens key={table} title={`Table ${table}`}>
          {CODES.map((code) => (
            <View key={code} style={styles.symbol}>
              <SymbolGlyph table={table} code={code} />
              <Text style={type.tabLabel}>{code}</Text>
            </View>
          ))}
        </Specimens>
      ))}
      <Specimens title="Overlays, and a code that is none">
        {OVERLAYS.map(([table, code = '']) => (
          <SymbolGlyph key={`${table}${code}`} table={table} code={code} size={30} spoken />
        ))}
        <SymbolGlyph code="" />
      </Specimens>
    </Chapter>
  );
}

const useStyles = makeStyles(() => ({
  symbol: { width: 30, alignItems: 'center', gap: 2 },
}));
