import type { MessageCatalog } from './catalog';
import { formats } from './es/formats';
import { links } from './es/links';
import { messaging } from './es/messaging';
import { position } from './es/position';
import { radioModes } from './es/radio-modes';
import { services } from './es/services';
import { settings } from './es/settings';
import { shell } from './es/shell';
import { stations } from './es/stations';
import { thisStation } from './es/this-station';

/**
 * Says "usted"; buttons are infinitives. The terms of APRS stay English, but a callsign is an indicativo, a beacon a
 * baliza, a net a red and the host of an op its activador. Templates for the air do without accents.
 */
export const es: MessageCatalog = {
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

export { serviceTexts as esServices } from './es/service-texts';
