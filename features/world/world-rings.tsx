import { useState } from 'react';
import { View } from 'react-native';
import { timeOfDay } from '../../foundation/time/timing';
import { LoopingView } from '../../native/looping-view';
import type { LoopClock, Track } from '../../native/looping-view/api';
import type { MapMarker } from '../../native/map-view/api';
import type { Scheme } from '../../ui/theme';
import { WORLD_DOT_COLORS } from './world-layers';
import { RING_MS, type WorldRing } from './world-live';

const RING_PT = 44;
/** Out of sight until its time comes, then from a quarter of its size to all of it while it fades. */
const OPACITY: Track = [
  [0, 0],
  [0.001, 1],
  [1, 0],
];
const SCALE: Track = [
  [0, 0.25],
  [1, 1],
];

/** The rings as the map stands them at their places. */
export function worldRings(rings: readonly WorldRing[], scheme: Scheme): readonly MapMarker[] {
  return rings.map((ring) => ({
    id: `world-ring:${ring.key}:${ring.at}`,
    at: [ring.longitude, ring.latitude],
    anchor: 'center',
    view: <Ring color={WORLD_DOT_COLORS[scheme][ring.kind]} at={ring.at} />,
  }));
}

/** Drawn again, it goes on: its clock was set when it was first drawn. */
function Ring({ color, at }: { readonly color: string; readonly at: number }) {
  const [clock] = useState(
    (): LoopClock => ({
      loopMs: RING_MS,
      loops: 1,
      delayMs: Math.max(0, at - timeOfDay()),
      slows: true,
      stillAt: null,
    }),
  );
  return (
    <View style={styles.place}>
      <LoopingView clock={clock} opacity={OPACITY} scale={SCALE} style={[styles.ring, { borderColor: color }]} />
    </View>
  );
}

const styles = {
  place: { width: RING_PT, height: RING_PT, pointerEvents: 'none' },
  ring: { width: RING_PT, height: RING_PT, borderRadius: RING_PT / 2, borderWidth: 3 },
} as const;
