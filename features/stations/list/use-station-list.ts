import { useMemo, useRef } from 'react';
import { useEngineValue, useStations } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import type { LatLon } from '../../../foundation/great-circle';
import { MINUTE_MS } from '../../../foundation/time/durations';
import { timeOfDay } from '../../../foundation/time/timing';
import { useSnapshotPart } from '../../../seam/use-snapshot';
import { useNow } from '../../../ui';
import { useOwnStation } from '../../packets/use-packet-facts';
import {
  type Asked,
  EntryMaker,
  entriesInView,
  findEntries,
  type StationListEntry,
  sortEntries,
  withWorld,
} from './station-entries';

/** Where distances are measured from: the operator's place, or else where the station was last heard. */
export function useHome(): LatLon | null {
  const place = useSnapshotPart(useStation().location.place, ({ measured, home }): LatLon | null => {
    const fix = measured ?? home;
    return fix && { latitude: fix.latitude, longitude: fix.longitude };
  });
  const own = useOwnStation();
  return place ?? own;
}

export interface StationList {
  readonly entries: readonly StationListEntry[];
  /** Everything heard, whether it shows or not. */
  readonly heard: number;
}

/** What the list shows. While it doesn't follow, it stays as it was. */
export function useStationList(
  asked: Asked,
  home: LatLon | null,
  follows: boolean,
  world: readonly StationListEntry[],
): StationList {
  const newest = useStations();
  const thisMinute = Math.floor(useNow(follows) / MINUTE_MS);
  const taken = useRef({ heard: newest, minute: thisMinute });
  if (follows) taken.current = { heard: newest, minute: thisMinute };
  const { heard, minute } = taken.current;

  const lookupDevice = useEngineValue((engine) => engine.lookupDevice);
  const lookupMicEDevice = useEngineValue((engine) => engine.lookupMicEDevice);
  const deviceIds = useEngineValue((engine) => engine.deviceIds);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a newer database may know more devices
  const maker = useMemo(
    () => new EntryMaker({ lookupDevice, lookupMicEDevice }),
    [lookupDevice, lookupMicEDevice, deviceIds],
  );

  const filter = useEngineValue((engine) => engine.viewFilter);
  const viaIss = useEngineValue((engine) => engine.viaIssStations);
  // biome-ignore lint/correctness/useExhaustiveDependencies: those that have been quiet for too long leave the list
  const inView = useMemo(
    () => entriesInView(heard, maker, filter, viaIss, timeOfDay()),
    [heard, maker, filter, viaIss, minute],
  );
  const { kind, onFrequency, search } = asked;
  const all = useMemo(() => withWorld(inView, world), [inView, world]);
  const found = useMemo(() => findEntries(all, { kind, onFrequency, search }), [all, kind, onFrequency, search]);
  const entries = useMemo(() => sortEntries(found, home), [found, home]);
  return { entries, heard: newest.stations.length + newest.objects.length };
}
