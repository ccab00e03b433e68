import type { MessageCatalog } from './catalog';
import { formats } from './ja/formats';
import { links } from './ja/links';
import { messaging } from './ja/messaging';
import { position } from './ja/position';
import { radioModes } from './ja/radio-modes';
import { services } from './ja/services';
import { settings } from './ja/settings';
import { shell } from './ja/shell';
import { stations } from './ja/stations';
import { thisStation } from './ja/this-station';

/**
 * Polite (です/ます); buttons are plain nouns or verbs. Full-width punctuation; a half-width blank stands between Latin letters
 * or numbers and Japanese, but not before a unit of time. Templates for the air are in Latin letters.
 */
export const ja: MessageCatalog = {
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

export { serviceTexts as jaServices } from './ja/service-texts';
