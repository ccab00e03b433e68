import { onTestFinished } from 'vitest';
import { type DrivenStation, type DrivenStationOptions, startDrivenStation } from './driven-station';

/** A station that ends with the test that has started it. */
export async function startStation(options?: DrivenStationOptions): Promise<DrivenStation> {
  const station = await startDrivenStation(options);
  onTestFinished(() => station.stop());
  return station;
}

/** The same with its links up. */
export async function startConnectedStation(options?: DrivenStationOptions): Promise<DrivenStation> {
  const station = await startStation(options);
  await station.connected();
  return station;
}
