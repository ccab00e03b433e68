import type { MapCameraMove, MapViewHandle } from '../../../native/map-view/api';
import {
  type CameraRequest,
  type CanvasSize,
  type CanvasView,
  type CoveredSides,
  type FocusRequest,
  fittedView,
  focusTarget,
  liftedCenter,
  SHEET_SHARE,
} from '../../map-drawing/map-camera';
import { mapCommand } from '../../map-drawing/map-command';
import type { LngLat } from '../../map-drawing/map-geometry';
import { type MapTarget, targetPosition } from '../../map-drawing/map-target';

const FOLLOW_ZOOM = 11;
const FOCUS_ZOOM = 14;
const CLOSEST_ZOOM = 18;
/** A request may be made together with the map, which then has no size yet. */
const LAYOUT_WAIT_MS = 400;

/** Moves the map by itself: to what is chosen or asked for, after the own position, and around new routes. */
export class CanvasCamera {
  /** The map view that carries the moves out. */
  readonly handle: { current: MapViewHandle | null } = { current: null };
  /** The view that the map last came to rest at. */
  view: CanvasView;
  /** The last move: from which view, and to which. */
  private move: { readonly from: CanvasView; readonly to: CanvasView } | null = null;
  size: CanvasSize | null = null;
  /** In a wide window, what the panel covers that opens for whatever is chosen; else there is a sheet at the foot. */
  panelSides: (() => CoveredSides) | null = null;
  private sheetShare: number = SHEET_SHARE.collapsed;
  /** What the sheet is about, until the user takes the map in hand. */
  private chosen: LngLat | null = null;
  private isFollowing = false;
  private waiting: ReturnType<typeof setTimeout> | undefined;

  constructor(view: CanvasView) {
    this.view = view;
  }

  /** Brings a target into the middle of what the sheet or panel leaves free. */
  lift(target: MapTarget, zoom?: number): void {
    const place = targetPosition(target);
    if (place) this.raise(place, zoom);
  }

  /** Leaves the map as it is, unless the sheet opens over the place. */
  keepInSight(place: LngLat | null): void {
    this.chosen = place;
  }

  setSheet(isExpanded: boolean): void {
    this.sheetShare = isExpanded ? SHEET_SHARE.expanded : SHEET_SHARE.collapsed;
    if (isExpanded && this.chosen) this.raise(this.chosen);
  }

  focus(request: FocusRequest): void {
    const target = focusTarget(request);
    if (targetPosition(target)) this.whenLaidOut(() => this.lift(target, Math.max(this.view.zoom, FOCUS_ZOOM)));
  }

  goTo({ center, zoom }: CameraRequest): void {
    this.keepInSight(null);
    this.whenLaidOut(() => this.ease('map.request', { center, zoom, durationMs: 600 }));
  }

  /** Goes there at once, then along with every new position. Null while there is none. */
  follow(target: LngLat | null): void {
    if (!target) return;
    const first = { center: target, zoom: Math.max(this.view.zoom, FOLLOW_ZOOM), durationMs: 450 };
    this.ease('map.follow', this.isFollowing ? { center: target, durationMs: 1200 } : first);
    this.isFollowing = true;
  }

  stopFollowing(): void {
    this.isFollowing = false;
  }

  fit(lines: readonly (readonly LngLat[])[]): void {
    // The map may still be on its way to what the lines belong to.
    const view = this.move?.from === this.view ? this.move.to : this.view;
    const fitted = this.size && fittedView(lines, view, this.size, this.footShare, this.panelSides?.());
    if (fitted) this.ease('map.fit', { ...fitted, durationMs: 500 });
  }

  /** Two steps closer to what stands for several stations. */
  closeIn(center: LngLat): void {
    this.ease('map.cluster', { center, zoom: Math.min(this.view.zoom + 2, CLOSEST_ZOOM), durationMs: 450 });
  }

  zoomIn(): void {
    this.ease('map.zoomIn', { zoom: this.view.zoom + 1, durationMs: 200 });
  }

  zoomOut(): void {
    this.ease('map.zoomOut', { zoom: this.view.zoom - 1, durationMs: 200 });
  }

  northUp(): void {
    this.ease('map.north', { center: this.view.center, bearing: 0, durationMs: 300 });
  }

  /** Forgets a request that still waits. */
  cancel(): void {
    clearTimeout(this.waiting);
  }

  private whenLaidOut(move: () => void): void {
    this.cancel();
    if (this.size?.height && this.handle.current) move();
    else this.waiting = setTimeout(() => this.whenLaidOut(move), LAYOUT_WAIT_MS);
  }

  private raise(place: LngLat, zoom?: number): void {
    this.chosen = place;
    const height = this.size?.height ?? 0;
    if (height <= 0) return;
    const view = { ...this.view, zoom: zoom ?? this.view.zoom };
    const center = liftedCenter(place, view, height, this.footShare, this.panelSides?.());
    this.ease('map.centre', zoom === undefined ? { center, durationMs: 350 } : { center, zoom, durationMs: 500 });
  }

  private get footShare(): number {
    return this.panelSides ? 0 : this.sheetShare;
  }

  private ease(place: string, move: MapCameraMove): void {
    mapCommand(place, () => {
      if (!this.handle.current) throw new Error('The map’s ref is null, wait for the map');
      return this.handle.current.easeTo(move);
    });
    // A move that is broken off leaves the map at a view of its own.
    const { center = this.view.center, zoom = this.view.zoom, bearing = this.view.bearing } = move;
    this.move = { from: this.view, to: { center, zoom, bearing } };
  }
}
