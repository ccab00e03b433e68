/*
 * Turns the art of a card design into something an Image can show. Bundled keys are looked up
 * among the pictures imported here, and web art becomes a uri source.
 */
import type { ImageSourcePropType } from 'react-native';
import antenna from '../../../assets/images/ota-cards/antenna.png';
import backyard from '../../../assets/images/ota-cards/scene-backyard.jpg';
import mobile from '../../../assets/images/ota-cards/scene-mobile.jpg';
import park from '../../../assets/images/ota-cards/scene-park.jpg';
import rooftop from '../../../assets/images/ota-cards/scene-rooftop.jpg';
import summit from '../../../assets/images/ota-cards/scene-summit.jpg';
import winter from '../../../assets/images/ota-cards/scene-winter.jpg';
import type { OtaArtKey, OtaCardDesign } from './card-style';

/**
 * Typed as a full Record, so a key added to OTA_ART_KEYS without a picture here fails to compile.
 */
const BUNDLED_ART: Readonly<Record<OtaArtKey, ImageSourcePropType>> = {
  antenna,
  'scene-summit': summit,
  'scene-park': park,
  'scene-mobile': mobile,
  'scene-rooftop': rooftop,
  'scene-backyard': backyard,
  'scene-winter': winter,
};

/** The picture behind a card; null for a design without one. */
export function artSource({ art }: OtaCardDesign): ImageSourcePropType | null {
  // Null makes OtaShareCard draw its rings instead.
  if (art.kind === 'none') return null;
  return art.kind === 'bundled' ? BUNDLED_ART[art.key] : { uri: art.url };
}
