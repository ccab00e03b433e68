import type { ReactElement } from 'react';
import type { OtaPlacedPerson } from './placed-people';
import { unbuilt } from './unbuilt';

export interface OtaMiniMapCounts {
  readonly worked?: number;
  readonly waiting?: number;
  readonly notRelayed?: number;
  readonly waitingLabel?: 'unanswered';
  readonly hostLabel?: 'host';
}

export interface OtaMiniMapLegendProps {
  readonly points: readonly OtaPlacedPerson[];
  readonly onOpen: () => void;
  /** Where they are absent, the points are counted. */
  readonly counts?: OtaMiniMapCounts;
}

/** What the colours on a small map mean, and the way to the big one. */
export const OtaMiniMapLegend: (props: OtaMiniMapLegendProps) => ReactElement = unbuilt;
