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
  readonly children?: ReactNode;
}

export interface FollowingScrollHandle {
  /** At once, and from then on the end stays in sight. */
  followEnd(): void;
  /** Brings a view of the content near the top, and leaves it there. */
  show(view: View): void;
  /** What is added next comes above what is in sight, and doesn't move it. */
  keepPlace(): void;
}

/** Scrolls what is read from its end, like a conversation: the end stays in sight for as long as the reader is there. */
export type FollowingScrollComponent = ComponentType<FollowingScrollProps>;

/** So near its end the reader counts as being there. */
export const NEAR_END = 80;
export const NEAR_START = 160;
/** What stays in sight above a view that is shown. */
export const ROOM_ABOVE = 100;
