/*
 * Draws facts about a station as a card with one row for each fact. `Facts` is the card, and
 * `Fact` has two forms: text that can be selected, or a link with a chevron when `onPress` is
 * given.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { Group, IconChevron, makeStyles, Touchable, useFactRoom } from '../../ui';

/** A card of facts about a station, each a label and a value. */
export function Facts({ children }: { readonly children?: ReactNode }) {
  return <Group style={styles.card}>{children}</Group>;
}

/**
 * Needs no theme, so it is a plain constant. Inside `Fact` the same name stands for the themed
 * styles.
 */
const styles = { card: { marginHorizontal: 14, marginBottom: 10 } } as const;

interface FactProps {
  readonly label: string;
  readonly value: string;
  readonly alert?: boolean;
  /** After the value. */
  readonly mark?: ReactNode;
  /** Where the value leads. */
  readonly onPress?: () => void;
}

export function Fact({ label, value, alert = false, mark, onPress }: FactProps) {
  // Both hooks stay above the branch, so their order holds when `onPress` comes or goes. `alert`
  // and `mark` count only in the form without a link.
  const styles = useStyles();
  const room = useFactRoom(92);
  if (!onPress) {
    return (
      <View style={styles.fact}>
        <Text style={[styles.label, room.label]}>{label}</Text>
        <Text selectable style={[styles.value, room.value, alert && styles.alert]}>
          {value}
        </Text>
        {mark}
      </View>
    );
  }
  return (
    <Touchable role="link" aria-label={`${label}, ${value}`} scaleTo={1} onPress={onPress} style={styles.fact}>
      <Text style={[styles.label, room.label]}>{label}</Text>
      <Text style={[styles.value, room.value, styles.link]}>{value}</Text>
      <IconChevron />
    </Touchable>
  );
}

/**
 * The value may shrink to nothing and break anywhere, so a long word without spaces doesn't push
 * the row wider.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  fact: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 10, paddingVertical: 9 },
  label: { ...type.caption, alignSelf: 'flex-start', lineHeight: 20 },
  value: { ...type.body, flex: 1, minWidth: 0, overflowWrap: 'anywhere' } as object,
  alert: { ...type.bodyStrong, color: stateColors.failed },
  link: { color: colors.brand700 },
}));
