import { type AprsObject, hasMoved, type Station, type TrackPoint, type WorldPoint } from '../../storage';
import type { CameraRequest, FocusRequest } from '../map-drawing/map-camera';
import type { LngLat } from '../map-drawing/map-geometry';
import type { Tapped } from '../map-drawing/map-target';

/** The one thing that the map's sheet is about. */
export type MapSelection =
  | {
      readonly kind: 'station';
      readonly station: Station;
      /** Where it has been, the oldest first; null until it is known. */
      readonly track: readonly TrackPoint[] | null;
      readonly point: TrackPoint | null;
      /** The packet whose point is to be selected once the track is there. */
      readonly wantedPacket: number | null;
    }
  | { readonly kind: 'object'; readonly object: AprsObject }
  | { readonly kind: 'world'; readonly point: WorldPoint }
  /** A place that was pressed long. */
  | { readonly kind: 'place'; readonly at: LngLat };

/** How much of the sheet shows: its head, its content, or all the screen of it. */
export type SheetHeight = 'peek' | 'open' | 'full';

export interface MapState {
  readonly selection: MapSelection | null;
  /** Counts the selections, of which two may be the same station. */
  readonly selections: number;
  readonly sheet: SheetHeight;
  /** Counts how often the sheet was asked to show the selected point. */
  readonly showPoint: number;
  readonly focus: FocusRequest | null;
  readonly camera: CameraRequest | null;
}

export const NOTHING_SELECTED: MapState = {
  selection: null,
  selections: 0,
  sheet: 'peek',
  showPoint: 0,
  focus: null,
  camera: null,
};

interface Selected {
  readonly station: Station | null;
  readonly object: AprsObject | null;
  /** Empty for one that has stayed where it is. */
  readonly track: readonly TrackPoint[];
  readonly point: TrackPoint | null;
}

const NONE_SELECTED: Selected = { station: null, object: null, track: [], point: null };

/** The selected station or object, with the newest that is known of it. */
export function selectedNow(
  selection: MapSelection | null,
  stations: ReadonlyMap<string, Station>,
  objects: readonly AprsObject[],
): Selected {
  if (selection?.kind === 'station') {
    const { station, track, point } = selection;
    const newest = stations.get(station.callsign) ?? station;
    return { ...NONE_SELECTED, station: newest, point, ...(track && hasMoved(track) && { track }) };
  }
  if (selection?.kind === 'object') {
    const { object } = selection;
    return { ...NONE_SELECTED, object: objects.find(({ name }) => name === object.name) ?? object };
  }
  return NONE_SELECTED;
}

/** Takes the map from one state to the next. */
export type MapChange = (state: MapState) => MapState;

export function selectStation(station: Station, wantedPacket: number | null = null): MapChange {
  return select({ kind: 'station', station, track: null, point: null, wantedPacket });
}

/** Also closes the sheet, with null. From one station or object to the next, the sheet keeps its height. */
export function select(selection: MapSelection | null): MapChange {
  return (state) => ({
    ...state,
    selection,
    selections: state.selections + 1,
    sheet: selection && selection.kind !== 'place' ? state.sheet : 'peek',
  });
}

/** What was heard here too, this station knows better than the back-end. */
export function selectTapped(tapped: Tapped, heard: ReadonlyMap<string, Station>): MapChange {
  switch (tapped.kind) {
    case 'station':
    case 'trail':
      return selectStation(tapped.station);
    case 'world': {
      const heardHere = tapped.point.object ? undefined : heard.get(tapped.point.id);
      return heardHere ? selectStation(heardHere) : select(tapped);
    }
    case 'report':
      return showPoint(tapped.point);
    case 'nothing':
      return select(null);
    default:
      return select(tapped);
  }
}

export function setSheet(sheet: SheetHeight): MapChange {
  return (state) => ({ ...state, sheet });
}

/** Null lets the station go on without a point. */
export function selectPoint(point: TrackPoint | null): MapChange {
  return (state) => {
    const { selection } = state;
    return selection?.kind === 'station' ? { ...state, selection: { ...selection, point } } : state;
  };
}

/** The same from the map, where the sheet then opens on the point. */
export function showPoint(point: TrackPoint): MapChange {
  return (state) => ({
    ...selectPoint(point)(state),
    showPoint: state.showPoint + 1,
    sheet: state.sheet === 'peek' ? 'open' : state.sheet,
  });
}

type WithoutToken<Request> = Request extends unknown ? Omit<Request, 'token'> : never;

export function focusOn(target: WithoutToken<FocusRequest>): MapChange {
  return (state) => ({ ...state, focus: { ...target, token: (state.focus?.token ?? 0) + 1 } });
}

export function moveCamera(center: LngLat, zoom: number): MapChange {
  return (state) => ({ ...state, camera: { center, zoom, token: (state.camera?.token ?? 0) + 1 } });
}

/** The answer to a question for a station's track, which may be another one's than that selected by now. */
export function takeTrack(callsign: string, track: readonly TrackPoint[]): MapChange {
  return (state) => {
    const { selection } = state;
    if (selection?.kind !== 'station' || selection.station.callsign !== callsign) return state;
    const { wantedPacket, point } = selection;
    const wanted = wantedPacket === null ? undefined : track.find(({ packetId }) => packetId === wantedPacket);
    if (!wanted) {
      const kept = track.find(({ at }) => at === point?.at) ?? null;
      return { ...state, selection: { ...selection, track, point: kept, wantedPacket: null } };
    }
    const shown = showPoint(wanted)({ ...state, selection: { ...selection, track, wantedPacket: null } });
    // The sheet has opened over what the map was looking at.
    return focusOn({ station: selection.station, at: [wanted.longitude, wanted.latitude] })(shown);
  };
}

/** Closes the last thing that was opened over the map; null when nothing is. */
export function stepBack(state: MapState): MapState | null {
  const { selection } = state;
  if (!selection) return null;
  return selection.kind === 'station' && selection.point ? selectPoint(null)(state) : select(null)(state);
}
