import type { ComponentType, ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

/** What several views move by, over and over, from 0 to 1. */
export interface LoopClock {
  readonly loopMs: number;
  /** Before the first loop. */
  readonly delayMs?: number;
  /** How many; without end unless given. The view then stays as it was at the end of the last one. */
  readonly loops?: number;
  /** Each loop begins fast and ends slowly. */
  readonly slows?: boolean;
  /** Where the clock stands while nothing plays; null while it runs. */
  readonly stillAt: number | null;
}

/** What a property is at some moments of the clock, from 0 to 1 in order, and how it goes on from there: evenly, mostly. */
export type Track = readonly (readonly [at: number, value: number, pace?: Pace])[];

export type Pace = 'slowing' | 'quickening';

interface LoopingViewProps {
  readonly style?: StyleProp<ViewStyle>;
  readonly clock: LoopClock;
  readonly opacity?: Track;
  readonly scale?: Track;
  readonly moves?: { readonly to: 'right' | 'down'; readonly by: Track };
  readonly children?: ReactNode;
}

/** A view that plays its part of a short scene, without a word from the script meanwhile. It takes no touches. */
export type LoopingViewComponent = ComponentType<LoopingViewProps>;
