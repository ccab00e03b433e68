import { MapScreen } from './map-screen';

/** The map by itself, with the people of an op. */
export function OtaMapScreen() {
  return <MapScreen standalone />;
}
