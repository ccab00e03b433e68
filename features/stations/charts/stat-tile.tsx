/*
 * Lays out a few short readings as tiles that grow to fill the width and wrap where it runs out.
 * Four of them are grouped in pairs first, so that they can only wrap two by two.
 */
import { Children, type ReactNode } from 'react';
import { Text, View } from 'react-native';
import { fonts, makeStyles, radius } from '../../../ui';

/** One of the newest readings. */
export function StatTile({ label, value }: { readonly label: string; readonly value: string }) {
  const styles = useStyles();
  return (
    <View style={styles.tile}>
      <Text numberOfLines={1} adjustsFontSizeToFit style={styles.value}>
        {value}
      </Text>
      <Text numberOfLines={1} adjustsFontSizeToFit style={styles.label}>
        {label}
      </Text>
    </View>
  );
}

/** Four tiles stand in one row or in two of two, never three over one. */
export function StatTiles({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  // Drops null and false children, so only tiles that will be seen are counted, and gives the rest
  // the keys that the slices need. A fragment would count as one.
  const tiles = Children.toArray(children);
  if (tiles.length !== 4) return <View style={styles.tiles}>{tiles}</View>;
  return (
    <View style={styles.tiles}>
      <View style={styles.pair}>{tiles.slice(0, 2)}</View>
      <View style={styles.pair}>{tiles.slice(2)}</View>
    </View>
  );
}

/**
 * A pair starts from 288, which is two tiles of 140 and the gap of 8.
 */
const useStyles = makeStyles(({ colors, shadowSm, type }) => ({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginHorizontal: 14 },
  pair: { flexDirection: 'row', gap: 8, flexGrow: 1, flexBasis: 288 },
  tile: {
    flexGrow: 1,
    flexBasis: 140,
    minWidth: 140,
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: radius.card,
    backgroundColor: colors.surfaceRaised,
    ...shadowSm,
  },
  value: { fontFamily: fonts.heading, fontSize: 20, lineHeight: 26, color: colors.text },
  label: type.caption,
}));
