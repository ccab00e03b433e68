import type { MessageCatalog } from './catalog';
import { formats } from './tr/formats';
import { links } from './tr/links';
import { messaging } from './tr/messaging';
import { position } from './tr/position';
import { radioModes } from './tr/radio-modes';
import { services } from './tr/services';
import { settings } from './tr/settings';
import { shell } from './tr/shell';
import { stations } from './tr/stations';
import { thisStation } from './tr/this-station';

/**
 * Says "siz" in sentences; buttons are plain imperatives ("Kaydet"). The terms of APRS stay English, and so does beacon, but
 * a callsign is a çağrı işareti and a net a çevrim. A placeholder takes no suffix: a noun after it does. Texts for the air
 * do without accents.
 */
export const tr: MessageCatalog = {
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

export { serviceTexts as trServices } from './tr/service-texts';
