import type { IssTle } from '../features/iss/orbit';

/** Elements of the space station, as if they had been measured on that day. */
export function issTleAt(time: number): IssTle {
  const date = new Date(time);
  const day = (time - Date.UTC(date.getUTCFullYear(), 0, 0)) / 86_400_000;
  const epoch = `${String(date.getUTCFullYear() % 100).padStart(2, '0')}${day.toFixed(8).padStart(12, '0')}`;
  return {
    name: 'ISS',
    line1: `1 25544U 98067A   ${epoch} -.00002182  00000-0 -11606-4 0  2927`,
    line2: '2 25544  51.6416 247.4627 0006703 130.5360 325.0288 15.72125391563537',
  };
}
