import type { SkyDirection } from '../passes/iss-pass';

// The sky over the observer as a disc: the rim is the horizon, the centre straight up, north on top, east on the right.

/** The dashed ring: passes that stay below it aren't listed. 0 stands for none. */
export const SKY_LINE_ELEVATIONS: readonly number[] = [5, 10, 15, 20];
export const SKY_LINE_DEFAULT = 10;

export function asSkyLine(stored: unknown): number {
  return [0, ...SKY_LINE_ELEVATIONS].find((elevation) => elevation === stored) ?? SKY_LINE_DEFAULT;
}

export interface ChartPoint {
  readonly x: number;
  readonly y: number;
}

/** How far from the centre an elevation lies. What is below the horizon lies on the rim. */
export function elevationRadius(elevation: number, radius: number): number {
  return (radius * (90 - Math.min(90, Math.max(0, elevation)))) / 90;
}

/** `centre` is both coordinates of the middle: the chart is a square. */
export function bearingPoint(bearing: number, distance: number, centre: number): ChartPoint {
  const angle = (bearing * Math.PI) / 180;
  return { x: centre + distance * Math.sin(angle), y: centre - distance * Math.cos(angle) };
}

export function skyPoint({ azimuth, elevation }: SkyDirection, radius: number, centre: number): ChartPoint {
  return bearingPoint(azimuth, elevationRadius(elevation, radius), centre);
}

/** The track as the text of a drawn path, such as "M150.0 26.0L151.2 30.4". */
export function skyPath(track: readonly SkyDirection[], radius: number, centre: number): string {
  return track
    .map((direction) => skyPoint(direction, radius, centre))
    .map(({ x, y }, index) => `${index === 0 ? 'M' : 'L'}${x.toFixed(1)} ${y.toFixed(1)}`)
    .join('');
}

/** The point of a track that is nearest to a time, the first of two; -1 on an empty track. */
export function nearestIndex(track: readonly { readonly at: number }[], time: number): number {
  let nearest = -1;
  let shortest = Number.POSITIVE_INFINITY;
  track.forEach(({ at }, index) => {
    const distance = Math.abs(at - time);
    if (distance >= shortest) return;
    nearest = index;
    shortest = distance;
  });
  return nearest;
}

/** The direction of travel on the screen at one point of the track, or null where the track stands still. */
export function travelAngle(
  track: readonly SkyDirection[],
  index: number,
  radius: number,
  centre: number,
): number | null {
  const before = track[Math.max(0, index - 1)];
  const after = track[Math.min(track.length - 1, index + 1)];
  if (!before || !after) return null;
  const from = skyPoint(before, radius, centre);
  const to = skyPoint(after, radius, centre);
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  return Math.hypot(dx, dy) < 0.000001 ? null : (Math.atan2(dy, dx) * 180) / Math.PI;
}
