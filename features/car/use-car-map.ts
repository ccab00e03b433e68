/*
 * Draws the car's map by sending a full style and, between styles, the data of single sources. A
 * change of basemap or colours composes a new style that already contains the newest data, taken
 * from a ref. Other changes rebuild just the features concerned, and usePushed passes them on by
 * source. The order of the effects matters: the ref is filled first, then the style goes out, then
 * the car is reported ready.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { noteApp } from '../../foundation/logs/app-log';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { CarModule } from '../../native/car/api';
import type { FeatureCollection } from '../../native/map-view/api';
import type { AprsObject, Station } from '../../storage';
import { darkColors, darkStateColors, lightColors, lightStateColors } from '../../ui/theme';
import { useBasemapStyle } from '../basemap/use-basemap-style';
import { useStationTrails } from '../map/overlays/use-station-trails';
import { NO_FEATURES } from '../map-drawing/geojson';
import { buildMarkerFeatures, markerLayers, ownPositionLayers, trailLayers } from '../map-drawing/markers';
import { accuracyArea, ownPoint, type UserPosition } from '../map-drawing/own-place';
import { resolveSymbolImages } from '../map-drawing/symbol-pictures';
import { buildTrailFeatures, TRAIL_FALLBACK_WINDOW_MS } from '../map-drawing/trails';
import { carScheme, composeCarStyle } from './car-style';
import { usePushed } from './use-pushed';

interface CarMapInput {
  readonly car: CarModule;
  readonly darkMode: boolean;
  readonly stations: readonly Station[];
  readonly objects: readonly AprsObject[];
  /**
   * Null leaves the position and accuracy sources empty.
   */
  readonly own: UserPosition | null;
}

/** Keeps the car's map up: its style when the basemap or the colours change, and else only the data that has changed. */
export function useCarMap({ car, darkMode, stations, objects, own }: CarMapInput): void {
  const setting = useEngineValue(({ config }) => config.carAppearance);
  const layers = useEngineValue(({ config }) => config.mapLayers);
  const filter = useEngineValue(({ viewFilter }) => viewFilter);
  const stationTracks = useEngineValue((engine) => engine.stationTracks);
  const scheme = carScheme(setting, darkMode);
  useEffect(() => {
    noteApp('car', `car says ${darkMode ? 'night' : 'day'}, theme setting ${setting}, map ${scheme}`);
  }, [darkMode, setting, scheme]);

  // Taken out as single values, so that switching some other layer doesn't build the markers
  // again.
  const { stations: showsStations, objects: showsObjects, trails: showsTrails } = layers;
  const markers = useMemo(
    () => buildMarkerFeatures(stations, objects, { stations: showsStations, objects: showsObjects }),
    [stations, objects, showsStations, showsObjects],
  );
  // The trails reach back as far as the age filter: 60 minutes give 3,600,000 ms. A filter without
  // a limit gets the fallback window.
  const trails = useStationTrails({
    enabled: showsTrails,
    active: true,
    stations,
    stationTracks,
    windowMs: filter.maxAgeMin === null ? TRAIL_FALLBACK_WINDOW_MS : filter.maxAgeMin * MINUTE_MS,
    origin: filter.origin,
  });
  // The keys must equal the source names in the overlay's layers, since composeCarStyle looks the
  // data up by them and gives a source without data an empty collection. The object is new on each
  // render, but its collections are memoised and keep their identity.
  const data: Readonly<Record<string, FeatureCollection>> = {
    markers: markers.geojson,
    trails: useMemo(() => buildTrailFeatures(trails)?.geojson ?? NO_FEATURES, [trails]),
    'own-position': useMemo(() => ownPoint(own) ?? NO_FEATURES, [own]),
    'own-accuracy': useMemo(() => accuracyArea(own) ?? NO_FEATURES, [own]),
  };

  const overlay = useMemo(() => {
    const colors = scheme === 'dark' ? { ...darkColors, ...darkStateColors } : { ...lightColors, ...lightStateColors };
    // Later layers are drawn over earlier ones, so the trails lie below the own position and the
    // markers on top.
    return [...trailLayers(scheme, colors), ...ownPositionLayers(colors), ...markerLayers(colors)];
  }, [scheme]);
  const basemap = useBasemapStyle(scheme);
  const newest = useRef(data);
  // Has no dependency list, so it runs after each render. It must stay above the style effect, or
  // a new style would carry the data of an earlier render.
  useEffect(() => {
    newest.current = data;
  });
  // The data is no dependency here. If it were, each station heard would send the whole style
  // again.
  useEffect(() => {
    car.setStyle(JSON.stringify(composeCarStyle(basemap, newest.current, overlay)));
  }, [car, basemap, overlay]);
  // Runs after the style effect on mount, so the car has a style by the time it is called ready.
  // The cleanup in useSession takes this back.
  useEffect(() => void car.setReady(true), [car]);

  // One push for each source, so a moving car doesn't send the markers again.
  usePushed(data.markers, (text) => car.setSourceData('markers', text));
  usePushed(data.trails, (text) => car.setSourceData('trails', text));
  usePushed(data['own-position'], (text) => car.setSourceData('own-position', text));
  usePushed(data['own-accuracy'], (text) => car.setSourceData('own-accuracy', text));
  useSymbolImages(car, markers.needed);
}

function useSymbolImages(car: CarModule, needed: readonly string[]): void {
  // The joined text serves as the dependency: a new array with the same names in the same order
  // resolves nothing again. Splitting an empty text would give one empty name, hence the separate
  // case below.
  const names = needed.join(' ');
  const [images, setImages] = useState<Readonly<Record<string, string>>>({});
  useEffect(() => {
    // Lookups may finish out of order. The cleanup marks the older one as unwanted, so its late
    // result can't replace newer pictures.
    let isWanted = true;
    void resolveSymbolImages(names === '' ? [] : names.split(' ')).then((resolved) => {
      if (isWanted) setImages(resolved);
    });
    return () => {
      isWanted = false;
    };
  }, [names]);
  useEffect(() => {
    // Nothing is sent while no picture has been resolved, as on the first render.
    if (Object.keys(images).length > 0) car.setImages(images);
  }, [car, images]);
}
