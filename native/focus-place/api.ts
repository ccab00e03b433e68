import type { ComponentType, ReactNode } from 'react';

interface FocusPlaceProps {
  /** Whether the screen inside is the one in front. */
  readonly inFront: boolean;
  readonly children: ReactNode;
}

/** Whoever comes back to a screen by keyboard goes on where they left it. */
export type FocusPlaceComponent = ComponentType<FocusPlaceProps>;
