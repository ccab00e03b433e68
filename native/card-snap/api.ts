import type { ScrollViewProps, ViewStyle } from 'react-native';

/** Lets a horizontal row of cards come to rest at the beginning of a card. */
export interface CardSnap {
  /** The properties of the scroll view, by where its cards begin. */
  props(offsets: readonly number[]): ScrollViewProps;
  /** The style of the scroll view, by how far from its edge the cards rest. */
  row(inset: number): ViewStyle;
  readonly card: ViewStyle;
}
