import type { ReactNode } from 'react';
import { View } from 'react-native';
import { look } from '../../native/look';
import { makeStyles, radius, useShared } from '../../ui';

/** Sets off what is going on at Winlink, or wanted there, from what can be done. */
export function MarkedCard({ children }: { readonly children: ReactNode }) {
  return <View style={[useShared().block, useStyles().marked]}>{children}</View>;
}

/** The same inside of a card. */
export function MarkedPart({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  return <View style={[styles.part, styles.marked]}>{children}</View>;
}

const useStyles = makeStyles(({ colors }) => ({
  marked: { paddingLeft: 18, ...look.bar(colors.brand500, 4) },
  part: { gap: 10, padding: 12, borderRadius: radius.control, backgroundColor: colors.surface },
}));
