import { useEffect, useMemo, useRef, useState } from 'react';
import type { OwnPosition } from '../../engine/features/location';
import { useEngineValue } from '../../engine/use-engine';
import { noteApp } from '../../foundation/app-log';
import type { CarModule } from '../../native/car/api';
import type { AprsObject, Station } from '../../storage';
import { darkColors, darkStateColors, lightColors, lightStateColors } from '../../ui/theme';
import { TRAIL_FALLBACK_WINDOW_MS } from '../map/trails';
import type { CarNeighbours, FeatureCollection } from './car-neighbours';
import { carScheme, composeCarStyle, NO_FEATURES } from './car-style';
import { usePushed } from './use-pushed';

interface CarMapInput {
  readonly car: CarModule;
  readonly darkMode: boolean;
  readonly stations: readonly Station[];
  readonly objects: readonly AprsObject[];
  readonly own: OwnPosition | null;
}

/** Keeps the car's map up: its style when the basemap or the colours change, and else only the data that has changed. */
export function useCarMap(neighbours: CarNeighbours, { car, darkMode, stations, objects, own }: CarMapInput): void {
  const setting = useEngineValue(({ config }) => config.carAppearance);
  const layers = useEngineValue(({ config }) => config.mapLayers);
  const filter = useEngineValue(({ viewFilter }) => viewFilter);
  const stationTracks = useEngineValue((engine) => engine.stationTracks);
  const scheme = carScheme(setting, darkMode);
  useEffect(() => {
    noteApp('car', `car says ${darkMode ? 'night' : 'day'}, theme setting ${setting}, map ${scheme}`);
  }, [darkMode, setting, scheme]);

  const { stations: showsStations, objects: showsObjects, trails: showsTrails } = layers;
  const markers = useMemo(
    () => neighbours.buildMarkerFeatures(stations, objects, { stations: showsStations, objects: showsObjects }),
    [neighbours, stations, objects, showsStations, showsObjects],
  );
  const trails = neighbours.useStationTrails({
    enabled: showsTrails,
    active: true,
    stations,
    stationTracks,
    windowMs: filter.maxAgeMin === null ? TRAIL_FALLBACK_WINDOW_MS : filter.maxAgeMin * 60_000,
    origin: filter.origin,
  });
  const data: Readonly<Record<string, FeatureCollection>> = {
    markers: markers.geojson,
    trails: useMemo(
      () => (showsTrails ? neighbours.buildTrailFeatures(trails) : null) ?? NO_FEATURES,
      [neighbours, showsTrails, trails],
    ),
    'own-position': useMemo(() => ownPositionFeatures(own), [own]),
    'own-accuracy': useMemo(() => accuracyFeatures(own, neighbours.circleRing), [own, neighbours]),
  };

  const overlay = useMemo(() => {
    const colors = scheme === 'dark' ? { ...darkColors, ...darkStateColors } : { ...lightColors, ...lightStateColors };
    return [
      ...neighbours.trailLayers(scheme, colors),
      ...neighbours.ownPositionLayers(colors),
      ...neighbours.markerLayers(colors),
    ];
  }, [neighbours, scheme]);
  const basemap = neighbours.useBasemapStyle(scheme, true);
  const newest = useRef(data);
  useEffect(() => {
    newest.current = data;
  });
  useEffect(() => {
    car.setStyle(JSON.stringify(composeCarStyle(basemap, newest.current, overlay)));
  }, [car, basemap, overlay]);
  useEffect(() => void car.setReady(true), [car]);

  usePushed(data.markers, (text) => car.setSourceData('markers', text));
  usePushed(data.trails, (text) => car.setSourceData('trails', text));
  usePushed(data['own-position'], (text) => car.setSourceData('own-position', text));
  usePushed(data['own-accuracy'], (text) => car.setSourceData('own-accuracy', text));
  useSymbolImages(neighbours, car, markers.needed);
}

function useSymbolImages({ resolveSymbolImages }: CarNeighbours, car: CarModule, needed: readonly string[]): void {
  const names = needed.join(' ');
  const [images, setImages] = useState<Readonly<Record<string, string>>>({});
  useEffect(() => {
    let isWanted = true;
    void resolveSymbolImages(names === '' ? [] : names.split(' ')).then((resolved) => {
      if (isWanted) setImages(resolved);
    });
    return () => {
      isWanted = false;
    };
  }, [names, resolveSymbolImages]);
  useEffect(() => {
    if (Object.keys(images).length > 0) car.setImages(images);
  }, [car, images]);
}

function ownPositionFeatures(own: OwnPosition | null): FeatureCollection {
  return own ? featureOf('Point', [own.longitude, own.latitude]) : NO_FEATURES;
}

function accuracyFeatures(own: OwnPosition | null, circleRing: CarNeighbours['circleRing']): FeatureCollection {
  if (!own?.accuracy || own.accuracy < 0) return NO_FEATURES;
  return featureOf('Polygon', [circleRing(own.latitude, own.longitude, own.accuracy)]);
}

function featureOf(type: 'Point' | 'Polygon', coordinates: unknown): FeatureCollection {
  return {
    type: 'FeatureCollection',
    features: [{ type: 'Feature', properties: {}, geometry: { type, coordinates } }],
  };
}
