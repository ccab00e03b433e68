/*
 * Turns route parameters into changes of the map's state and handles the hardware back button
 * while the map has focus. Openings wait until the content is there, and each is then carried out
 * once. Back first returns to the screen that opened the map, if one was named, then undoes steps
 * within the map, and otherwise is left to the system.
 */
import { type Href, useFocusEffect, useLocalSearchParams, useRouter } from 'expo-router';
import { useCallback, useEffect, useRef } from 'react';
import { type MapBack, onHardwareBack, parseMapBack, routeParam } from '../../ui';
import { type MapChange, type MapState, stepBack } from './map-selection';
import { carryOut, type MapContent, type MapOpening, mapOpenings } from './route-parameters';

interface MapOpeningsOptions {
  /** Null until all that was heard is known. */
  readonly content: MapContent | null;
  readonly state: MapState;
  readonly change: (change: MapChange) => void;
  /** The map was opened on a place, so it no longer looks for one to start from. */
  readonly onOpening: () => void;
}

/** Shows what other screens open the map on, once for each opening, and leads back from there. */
export function useMapOpenings({ content, state, change, onOpening }: MapOpeningsOptions): void {
  const router = useRouter();
  const parameters = useLocalSearchParams();
  const text = (name: string) => (parameters[name] === undefined ? undefined : routeParam(parameters[name]));
  const [at, issAt, back] = [text('at'), text('issAt'), text('back')];
  const wayBack = useRef<MapBack | null>(null);
  // Runs only when these parameters change, so a way back that has been used up isn't restored by
  // the next render.
  useEffect(() => {
    wayBack.current = parseMapBack(
      back,
      [at, issAt].filter((key) => key !== undefined),
    );
  }, [back, at, issAt]);

  // Remembers only the last key of each kind: the same key again is skipped, but A, then B, then A
  // is carried out three times.
  const handled = useRef(new Map<MapOpening['kind'], string>());
  const openings = mapOpenings({
    at,
    issAt,
    focus: text('focus'),
    object: text('object'),
    packet: text('packet'),
    lat: text('lat'),
    lon: text('lon'),
    issLat: text('issLat'),
    issLon: text('issLon'),
    world: text('world'),
    worldSymbol: text('worldSymbol'),
    worldReported: text('worldReported'),
  });
  // Has no dependency list on purpose: it runs after every render, so openings that came before
  // the content are picked up once it is there. The keys in handled keep its own changes from
  // starting a loop.
  useEffect(() => {
    if (!content) return;
    for (const opening of openings) {
      if (handled.current.get(opening.kind) === opening.key) continue;
      // Noted before it is carried out, so an opening that yields no change isn't tried again on
      // later renders.
      handled.current.set(opening.kind, opening.key);
      onOpening();
      const next = carryOut(opening, content);
      if (next) change(next);
    }
  });

  const newest = useRef(state);
  useEffect(() => {
    newest.current = state;
  });
  useFocusEffect(
    useCallback(() => {
      const stop = onHardwareBack(() => {
        const leaving = wayBack.current;
        if (leaving) {
          // Cleared before navigating, so the way back serves for one press only. A tab, if there
          // is one, is selected first, so that the page is then pushed from there.
          wayBack.current = null;
          if (leaving.tabHref) router.navigate(leaving.tabHref as Href);
          router.push(leaving.href as Href);
          return true;
        }
        // False leaves the press to whatever handles it next. The step itself is worked out again
        // inside change from the state at that moment, which may have moved on since the last
        // render.
        if (!stepBack(newest.current)) return false;
        change((now) => stepBack(now) ?? now);
        return true;
      });
      // Losing focus also drops the way back, so it can't take effect on a later visit to the map.
      return () => {
        stop();
        wayBack.current = null;
      };
    }, [change, router]),
  );
}
