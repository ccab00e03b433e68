import { useMemo, useState } from 'react';
import { isOfCall } from '../../core';
import { useEngineValue } from '../../engine/use-engine';
import { useFeatureFlag } from '../../foundation/remote/feature-flags';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { AprsObject, Station } from '../../storage';
import type { SettledView } from '../map-drawing/map-camera';
import type { MapLayers } from '../map-drawing/map-options';
import { useWorldLayer, type WorldLayer } from '../world/use-world-layer';
import type { MapSelection } from './map-selection';

interface WorldOnMapOptions {
  /** What passes the filter of all that was heard here. */
  readonly shown: { readonly stations: readonly Station[]; readonly objects: readonly AprsObject[] };
  readonly selection: MapSelection | null;
  readonly looking: boolean;
  readonly layers: MapLayers;
  /** The map shows nothing but the people of an op. */
  readonly isForPeople: boolean;
}

interface WorldOnMap extends Pick<WorldLayer, 'data' | 'rings' | 'asOf'> {
  /** What is still drawn of what was heard here. */
  readonly stations: readonly Station[];
  readonly objects: readonly AprsObject[];
  /** Where the map came to rest; null until it has. */
  readonly view: SettledView | null;
  readonly onViewSettled: (view: SettledView) => void;
}

/** Puts the back-end's stations beside those that were heard here. */
export function useWorldOnMap(options: WorldOnMapOptions): WorldOnMap {
  const { shown, selection, looking, layers, isForPeople } = options;
  const { stations, objects } = shown;
  const [view, setView] = useState<SettledView | null>(null);
  const { origin, hideGlobal, maxAgeMin } = useEngineValue((engine) => engine.viewFilter);
  const ownCall = useEngineValue(({ identity }) => identity.call);
  const layer = useWorldLayer({
    on: layers.world && !isForPeople && origin !== 'rf' && !hideGlobal,
    live: useFeatureFlag('world-live'),
    rings: layers.pulses,
    focused: looking,
    view,
    ...{ stations, objects, ownCall },
    maxAgeMs: maxAgeMin === null ? null : maxAgeMin * MINUTE_MS,
    keep: useKept(stations, selection, ownCall),
  });
  const { data, rings, asOf, hideLocal, hideObjects } = layer;
  return {
    ...{ data, rings, asOf, view, onViewSettled: setView },
    stations: useMemo(
      () => without(stations, ({ callsign }) => hideLocal.has(callsign), hideLocal),
      [stations, hideLocal],
    ),
    objects: useMemo(() => without(objects, ({ name }) => hideObjects.has(name), hideObjects), [objects, hideObjects]),
  };
}

/** The list itself while nothing is hidden, so that nothing is drawn anew. */
function without<Item>(
  items: readonly Item[],
  isHidden: (item: Item) => boolean,
  hidden: ReadonlySet<string>,
): readonly Item[] {
  return hidden.size === 0 ? items : items.filter((item) => !isHidden(item));
}

/** The own stations and what is selected, who keep their symbols wherever they stand. */
function useKept(stations: readonly Station[], selection: MapSelection | null, ownCall: string): ReadonlySet<string> {
  const own = useMemo(() => {
    const callsigns = stations.map(({ callsign }) => callsign);
    return ownCall === '' ? [] : callsigns.filter((callsign) => isOfCall(callsign, ownCall));
  }, [stations, ownCall]);
  const names = [...own, ...selectedName(selection)].join('\n');
  return useMemo(() => new Set(names.split('\n')), [names]);
}

function selectedName(selection: MapSelection | null): readonly string[] {
  switch (selection?.kind) {
    case 'station':
      return [selection.station.callsign];
    case 'object':
      return [selection.object.name];
    case 'world':
      return [selection.point.id];
    default:
      return [];
  }
}
