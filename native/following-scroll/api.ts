import type { ComponentType, ReactNode, Ref } from 'react';
import type { StyleProp, View, ViewStyle } from 'react-native';

export interface FollowingScrollProps {
  readonly ref?: Ref<FollowingScrollHandle>;
  /** Its name for screen readers. */
  readonly label?: string;
  readonly contentStyle?: StyleProp<ViewStyle>;
  /** Whether what is added at the end may glide into sight. */
  readonly smooth: boolean;
  /** How near its end the reader counts as being there, where that isn't `NEAR_END`. */
  readonly nearEnd?: number;
  /** Called when the reader leaves the end and when he is back at it. */
  readonly onFollowing: (following: boolean) => void;
  /** Called as the reader scrolls up to the beginning. */
  readonly onNearStart?: () => void;
  /** What is read goes on below what is here: its end is only an edge. Called as the reader scrolls down to it. */
  readonly onNearEdge?: () => void;
  readonly children?: ReactNode;
}

export interface FollowingScrollHandle {
  /** At once, and from then on the end stays in sight. */
  followEnd(): void;
  /** Brings a view of the content near the top, and leaves it there. */
  show(view: View): void;
}

/**
 * Scrolls what is read from its end, like a conversation: the end stays in sight for as long as the reader is there. For
 * who reads further up, what is in sight stays in its place, whatever comes or goes above it. The first child may tell what
 * lies before the others, and isn't read itself.
 */
export type FollowingScrollComponent = ComponentType<FollowingScrollProps>;

/** So near its end the reader counts as being there. */
export const NEAR_END = 80;
/** More than a quick finger scrolls while the next page is read. */
export const NEAR_START = 800;
/** What stays in sight above a view that is shown. */
export const ROOM_ABOVE = 100;
