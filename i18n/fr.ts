import type { MessageCatalog } from './catalog';
import { formats } from './fr/formats';
import { links } from './fr/links';
import { messaging } from './fr/messaging';
import { position } from './fr/position';
import { radioModes } from './fr/radio-modes';
import { services } from './fr/services';
import { settings } from './fr/settings';
import { shell } from './fr/shell';
import { stations } from './fr/stations';
import { thisStation } from './fr/this-station';

/**
 * Says "vous"; buttons are infinitives. The terms of APRS stay English, but a callsign is an indicatif, a beacon a balise
 * and a net a réseau. A no-break space stands before : ; ? and inside « ». Texts for the air do without accents.
 */
export const fr: MessageCatalog = {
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

export { serviceTexts as frServices } from './fr/service-texts';
