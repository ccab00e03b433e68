import type { MessageCatalog } from './catalog';
import { formats } from './de/formats';
import { links } from './de/links';
import { messaging } from './de/messaging';
import { position } from './de/position';
import { radioModes } from './de/radio-modes';
import { services } from './de/services';
import { settings } from './de/settings';
import { shell } from './de/shell';
import { stations } from './de/stations';
import { thisStation } from './de/this-station';

/**
 * Says "Sie". The terms of APRS stay English, but a callsign is a Rufzeichen, a beacon a Bake, a path a Pfad and a net
 * a Netz. Templates for the air do without umlauts.
 */
export const de: MessageCatalog = {
  ...formats,
  ...links,
  ...messaging,
  ...position,
  ...radioModes,
  ...services,
  ...settings,
  ...shell,
  ...stations,
  ...thisStation,
};

export { serviceTexts as deServices } from './de/service-texts';
