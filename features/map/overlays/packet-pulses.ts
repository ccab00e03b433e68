import type { StationsView } from '../../../engine/app-engine';
import { timeOfDay } from '../../../foundation/time/timing';
import type { Feature, StyleLayer } from '../../../native/map-view/api';
import type { AprsObject, Station } from '../../../storage';
import type { ColorRoles } from '../../../ui/theme';
import { feature } from '../../map-drawing/geojson';
import type { LngLat } from '../../map-drawing/map-geometry';
import { MARKER_ICON_PT } from '../../map-drawing/markers';
import { lngLatOf } from '../shown-stations';
import { FRAME_MS, type Frame, MovingDrawing } from './moving-drawing';

/** What was heard longer ago when it came to the map is no news. */
export const NEWS_MS = 10_000;
const PULSE_MS = 1500;
const MOST_PULSES = 20;
const RADIUS = { first: MARKER_ICON_PT / 2 + 3, last: 34 } as const;
const FIRST_OPACITY = 0.85;

interface Pulse {
  readonly key: string;
  readonly at: LngLat;
  readonly startedAt: number;
}

interface PulseSource {
  readonly heard: StationsView;
  /** Only what is on the map pulses. */
  readonly stations: ReadonlySet<string>;
  readonly objects: ReadonlySet<string>;
  /** A busy station hears more than there are rings, so none is spent on what is elsewhere. */
  readonly isInView: (at: LngLat) => boolean;
}

/** A ring around each station and object that has just been heard. */
export class PacketPulses {
  readonly drawing = new MovingDrawing((now) => this.frame(now));
  /** What was heard of late, and when; null before the first look. */
  private known: ReadonlyMap<string, number> | null = null;
  private pulses: readonly Pulse[] = [];

  /** Starts a ring for what is new since the last look. The first look only learns what there is. */
  look({ heard, stations, objects, isInView }: PulseSource): void {
    const now = timeOfDay();
    const known = new Map<string, number>();
    const started: Pulse[] = [];
    const take = (key: string, one: Station | AprsObject) => {
      const at = lngLatOf(one);
      if (!at) return;
      known.set(key, one.lastHeardAt);
      const isNews = this.known && one.lastHeardAt > (this.known.get(key) ?? 0);
      if (isNews && isInView(at)) started.push({ key, at, startedAt: now });
    };
    for (const station of newsOf(heard.stations, now)) {
      if (stations.has(station.callsign)) take(`sta:${station.callsign}`, station);
    }
    for (const object of newsOf(heard.objects, now)) if (objects.has(object.name)) take(`obj:${object.name}`, object);
    this.known = known;
    if (started.length === 0) return;
    const restarted = new Set(started.map(({ key }) => key));
    this.pulses = [...this.pulses.filter(({ key }) => !restarted.has(key)), ...started].slice(-MOST_PULSES);
    this.drawing.draw();
  }

  stopLooking(): void {
    this.known = null;
    this.pulses = [];
    this.drawing.stop();
  }

  private frame(now: number): Frame {
    this.pulses = this.pulses.filter(({ startedAt }) => now - startedAt < PULSE_MS);
    return {
      features: this.pulses.map((pulse) => ring(pulse, now)),
      againMs: this.pulses.length > 0 ? FRAME_MS : null,
    };
  }
}

/** The lists begin with what was heard last, so ten thousand quiet stations cost nothing. */
function newsOf<Heard extends { readonly lastHeardAt: number }>(heard: readonly Heard[], now: number) {
  const end = heard.findIndex(({ lastHeardAt }) => now - lastHeardAt > NEWS_MS);
  return end < 0 ? heard : heard.slice(0, end);
}

function ring({ at, startedAt }: Pulse, now: number): Feature {
  const progress = (now - startedAt) / PULSE_MS;
  const grown = 1 - (1 - progress) ** 2;
  return feature('Point', at, {
    radius: RADIUS.first + (RADIUS.last - RADIUS.first) * grown,
    opacity: FIRST_OPACITY * (1 - progress),
  });
}

export function pulseLayers({ brand500 }: Pick<ColorRoles, 'brand500'>): readonly StyleLayer[] {
  return [
    {
      id: 'packet-pulses-ring',
      type: 'circle',
      source: 'packet-pulses',
      paint: {
        'circle-radius': ['get', 'radius'],
        'circle-color': 'rgba(0,0,0,0)',
        'circle-stroke-width': 2,
        'circle-stroke-color': brand500,
        'circle-stroke-opacity': ['get', 'opacity'],
      },
    },
  ];
}
