import { timeOfDay } from '../../../foundation/time/timing';
import type { Feature, FeatureCollection, MovingFeatures } from '../../../native/map-view/api';
import { Published } from '../../../seam/service';
import { collection, NO_FEATURES } from '../../map-drawing/geojson';

/** How often the map is drawn while something on it moves. */
export const FRAME_MS = 40;

export interface Frame {
  readonly features: readonly Feature[];
  /** When to draw again; null once nothing moves any more. */
  readonly againMs: number | null;
}

/** Draws on the map for as long as something moves. */
export class MovingDrawing implements MovingFeatures {
  private readonly shown = new Published<FeatureCollection>(NO_FEATURES);
  private readonly drawFrame: (now: number) => Frame;
  private timer: ReturnType<typeof setTimeout> | undefined;

  readonly get = this.shown.get;
  readonly subscribe = this.shown.subscribe;

  constructor(drawFrame: (now: number) => Frame) {
    this.drawFrame = drawFrame;
  }

  /** Begins anew, or goes on with what has changed. */
  draw(): void {
    clearTimeout(this.timer);
    const { features, againMs } = this.drawFrame(timeOfDay());
    this.shown.set(features.length > 0 ? collection(...features) : NO_FEATURES);
    if (againMs !== null) this.timer = setTimeout(() => this.draw(), againMs);
  }

  stop(): void {
    clearTimeout(this.timer);
    this.shown.set(NO_FEATURES);
  }
}
