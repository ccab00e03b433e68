/*
 * Turns presses on the map into one outcome each: opening a screen, reporting a target, moving the
 * camera or offering a choice. A press is tried against the space station first, then a track
 * point that is nearer than any symbol, then symbols, trails, and last dots and clusters. The only
 * state is the stack of targets awaiting a choice, and every new press clears it first.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import type { LatLon } from '../../../foundation/great-circle';
import { hapticHold } from '../../../ui';
import type { LngLat } from '../../map-drawing/map-geometry';
import type { MapTarget, Tapped } from '../../map-drawing/map-target';
import { pointPlace, type TrailFeatureSet } from '../../map-drawing/trails';
import type { CanvasCamera } from './canvas-camera';
import type { MapContent } from './map-content';
import { clusterAt, isUnder, targetsAt, trackPointAt, trailsAt } from './map-hits';

interface MapTaps {
  readonly press: (at: LngLat) => void;
  readonly longPress: (at: LngLat) => void;
  /** What lies under the last tap, while it isn't clear what was meant. */
  readonly stack: readonly MapTarget[] | null;
  readonly choose: (target: MapTarget) => void;
  readonly closeStack: () => void;
}

interface TapSurroundings {
  readonly onTap: (tapped: Tapped) => void;
  readonly camera: CanvasCamera;
  readonly trails: TrailFeatureSet | null;
  /** Where the space station is drawn. */
  readonly iss: LatLon | null;
}

/** What a finger on the map means. */
export function useMapTaps(content: MapContent, { onTap, camera, trails, iss }: TapSurroundings): MapTaps {
  const router = useRouter();
  const [stack, setStack] = useState<readonly MapTarget[] | null>(null);

  // Both a lone hit and a pick from the stack end here, so the stack is closed and the camera told
  // in either case.
  function choose(target: MapTarget) {
    setStack(null);
    camera.lift(target);
    onTap(target);
  }

  function offer(targets: readonly MapTarget[]) {
    const [target, ...others] = targets;
    if (target && others.length === 0) choose(target);
    else setStack(targets);
  }

  function press(at: LngLat) {
    setStack(null);
    // The zoom is read from the camera at the moment of the press, as the reach in metres depends
    // on it.
    const tap = { at, zoom: camera.view.zoom };
    if (iss && isUnder(tap, [iss.longitude, iss.latitude])) {
      router.push('/iss');
      return;
    }
    const { stations, objects = [], layers, originLinks, stationIndex = new Map(), track } = content;
    // With the world layer off this is null, so its points, dots and clusters can't be hit while
    // they are hidden.
    const world = (layers.world && content.world) || null;
    const hits = targetsAt(tap, { stations, objects, layers, originLinks: originLinks ?? [], stationIndex, world });
    const trackHit = trackPointAt(tap, track);
    // Strictly nearer: at equal distance the symbol wins. With a station 10 points away and a
    // track point 8 away, the track point is meant.
    if (trackHit && trackHit.metres < hits.metres) {
      camera.keepInSight(pointPlace(trackHit.point));
      onTap({ kind: 'report', point: trackHit.point });
      return;
    }
    // Trails count only where no symbol was hit, and clusters only where no trail was either, so
    // that the large reach of a cluster doesn't take presses meant for a trail.
    const targets = hits.targets.length > 0 ? hits.targets : trailsAt(tap, trails?.paths ?? [], stations);
    const cluster = targets.length === 0 ? clusterAt(tap, world) : null;
    if (targets.length > 0) offer(targets);
    else if (cluster) camera.closeIn(cluster);
    else onTap({ kind: 'nothing' });
  }

  function longPress(at: LngLat) {
    hapticHold();
    onTap({ kind: 'place', at });
  }

  return { press, longPress, stack, choose, closeStack: () => setStack(null) };
}
