import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import type { MapSymbol } from '../../../core';
import {
  ActionIconRow,
  BackButton,
  Callsign,
  type CallsignProps,
  goBack,
  makeStyles,
  SymbolGlyph,
  useTheme,
} from '../../../ui';

interface StationHeaderProps extends Pick<CallsignProps, 'provenance'> {
  readonly name: string;
  readonly symbol: MapSymbol | null;
  readonly caption: string;
  /** Off where the page stands beside another screen. */
  readonly hasBack?: boolean;
  /** What one can do about the station. */
  readonly children?: ReactNode;
}

/** Says whose page this is. */
export function StationHeader({ name, symbol, caption, provenance, hasBack = true, children }: StationHeaderProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.header}>
      <View style={styles.name}>
        {hasBack && <BackButton onPress={goBack} />}
        <SymbolGlyph table={symbol?.table} code={symbol?.code ?? ''} size={20} spoken />
        <View style={styles.titles}>
          <View role="heading" aria-level={1}>
            <Callsign value={name} size={16} copyable provenance={provenance} />
          </View>
          <Text numberOfLines={1} style={type.caption}>
            {caption}
          </Text>
        </View>
      </View>
      <ActionIconRow>{children}</ActionIconRow>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  header: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    columnGap: 12,
    rowGap: 8,
    minHeight: 56,
    paddingHorizontal: 18,
    paddingVertical: 8,
  },
  // Without room for a whole callsign and how far away it is, the actions stand below them.
  name: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 220,
    minWidth: 0,
  },
  titles: { flex: 1, minWidth: 0, alignItems: 'flex-start' },
}));
