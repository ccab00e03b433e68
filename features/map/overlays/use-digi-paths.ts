import { useEffect, useMemo, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import type { AprsObject, Station, TrackPoint } from '../../../storage';
import type { LngLat } from '../../map-drawing/map-geometry';
import { objectPackets } from '../../stations/page/object-path';
import { lngLatOf } from '../shown-stations';
import {
  arrivalsWithCopies,
  buildDigiPaths,
  type DigiPath,
  type PlaceOf,
  type RouteGap,
  routeLengthMetres,
  whyNoRoute,
} from './digi-path';

/** How many of the newest packets tell the ways of a station or an object. */
const DIGI_PATH_PACKETS = 30;

interface DigiPathsOptions {
  readonly isOn: boolean;
  readonly looking: boolean;
  readonly station: Station | null;
  readonly point: TrackPoint | null;
  readonly object: AprsObject | null;
  readonly stationIndex: ReadonlyMap<string, Station>;
  readonly self: string | null;
}

export interface DigiPaths {
  readonly paths: readonly DigiPath[];
  /** Why the way of the selected report isn't drawn, if there is something to say about it. */
  readonly gap: RouteGap | { readonly kind: 'layerOff' } | null;
  readonly longestKm: number | null;
}

interface Found {
  /** The station or object, and the report of it that they are the ways of. */
  readonly subject: string;
  readonly report: number | null;
  readonly paths: readonly DigiPath[];
  readonly gap: RouteGap | null;
}

const NO_PATHS: readonly never[] = [];

/** The ways that the packets of what is selected took: of a station, of one of its reports, or of an object. */
export function useDigiPaths(options: DigiPathsOptions): DigiPaths {
  const { isOn, looking, station, point, object, stationIndex, self } = options;
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const packetFor = useEngineValue((engine) => engine.packetFor);
  const copiesFor = useEngineValue((engine) => engine.copiesFor);
  const [found, setFound] = useState<Found | null>(null);

  const subject = station ? `station ${station.callsign}` : object && `object ${object.name}`;
  const report = point?.at ?? null;
  const heardAt = (station ?? object)?.lastHeardAt;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the ways are looked for anew when more of it is heard, not whenever anybody else is
  useEffect(() => {
    if (!isOn || !looking || subject === null) return;
    let isWanted = true;
    const placeOf: PlaceOf = (callsign) => {
      const placed = stationIndex.get(callsign);
      return placed ? lngLatOf(placed) : null;
    };

    async function packetsOf() {
      if (station && point) {
        const packet = point.packetId === null ? null : await packetFor(point.packetId);
        return packet ? [packet] : [];
      }
      if (station) return listPackets({ source: station.callsign, limit: DIGI_PATH_PACKETS });
      return object ? objectPackets(listPackets, object, DIGI_PATH_PACKETS) : [];
    }

    function originOf(): LngLat | null {
      if (station) return point ? [point.longitude, point.latitude] : lngLatOf(station);
      return object && (placeOf(object.owner) ?? lngLatOf(object));
    }

    async function load(of: string) {
      const origin = originOf();
      const packets = origin ? await packetsOf() : [];
      const copies = packets.length > 0 ? await copiesFor(packets.map(({ id }) => id)) : NO_COPIES;
      if (!isWanted) return;
      const paths = origin ? buildDigiPaths(origin, arrivalsWithCopies(packets, copies, self), placeOf) : NO_PATHS;
      const reported = point && packets[0];
      const gap = reported && paths.length === 0 ? whyNoRoute(reported.path, placeOf) : null;
      setFound({ subject: of, report, paths, gap });
    }
    detached('map.digiPaths', load(subject));
    return () => {
      isWanted = false;
    };
  }, [isOn, looking, subject, report, heardAt, self, listPackets, packetFor, copiesFor]);

  // The ways of another report stay until those of this one are known.
  const known = isOn && found?.subject === subject ? found : null;
  const paths = known?.paths ?? NO_PATHS;
  const longestKm = useMemo(
    () => (paths.length > 0 ? Math.max(...paths.map(({ points }) => routeLengthMetres(points))) / 1000 : null),
    [paths],
  );
  const gap = known?.report === report ? known.gap : null;
  return { paths, gap: !isOn && station && point ? { kind: 'layerOff' } : gap, longestKm };
}

const NO_COPIES: ReadonlyMap<number, never> = new Map<number, never>();
