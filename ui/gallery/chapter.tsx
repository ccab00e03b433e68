/*
 * Lays out what the chapters of the gallery have in common: a scrolling page in the shared list
 * style, and a titled card whose children run in a row and wrap.
 */
import type { ReactNode } from 'react';
import { ScrollView, View } from 'react-native';
import { SectionHeading } from '../settings/groups';
import { useShared } from '../settings/shared';
import { makeStyles } from '../theme';

export function Chapter({ children }: { readonly children: ReactNode }) {
  const shared = useShared();
  return (
    <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
      {children}
    </ScrollView>
  );
}

/** Specimens of one piece on a card, in lines that wrap. */
export function Specimens({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  const shared = useShared();
  const styles = useStyles();
  return (
    <>
      <SectionHeading label={title} />
      <View style={[shared.block, styles.specimens]}>{children}</View>
    </>
  );
}

/**
 * Centring across the row keeps pieces of unequal height on one middle line, and the gap of 14
 * also separates the wrapped lines.
 */
const useStyles = makeStyles(() => ({
  specimens: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 14 },
}));
