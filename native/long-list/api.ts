import type { ReactElement, ReactNode, Ref } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export interface LongListProps<Item> {
  readonly ref?: Ref<LongListHandle>;
  readonly data: readonly Item[];
  readonly keyOf: (item: Item) => string;
  /**
   * Draws one row. Rows are drawn again only when their item changes, so keep this function the same from render to
   * render, and let a row find out by itself what else it shows.
   */
  readonly renderRow: (item: Item, isFirst: boolean) => ReactElement;
  /** About how high a row is; each is measured once it shows. */
  readonly rowHeight?: number;
  readonly header?: ReactNode;
  readonly footer?: ReactNode;
  readonly style?: StyleProp<ViewStyle>;
  readonly contentStyle?: StyleProp<ViewStyle>;
  /** New rows come in at the top while what is on screen stays in its place, as when older messages load. */
  readonly growsAtTop?: boolean;
  /** Rows that change their places are seen to move there. */
  readonly glides?: boolean;
  readonly onScroll?: (position: ScrollPosition) => void;
}

export const GLIDE_MS = 220;

export interface ScrollPosition {
  readonly fromStart: number;
  readonly fromEnd: number;
}

export interface LongListHandle {
  scrollToRow(index: number, where?: 'start' | 'center' | 'end'): void;
  scrollToEnd(): void;
}

/** A list of thousands of rows, of which only those near the screen exist. */
export type LongListComponent = <Item>(props: LongListProps<Item>) => ReactNode;
