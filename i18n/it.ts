import type { MessageCatalog } from './catalog';
import { formats } from './it/formats';
import { links } from './it/links';
import { messaging } from './it/messaging';
import { position } from './it/position';
import { radioModes } from './it/radio-modes';
import { services } from './it/services';
import { settings } from './it/settings';
import { shell } from './it/shell';
import { stations } from './it/stations';
import { thisStation } from './it/this-station';

/**
 * Says "Lei" in sentences; buttons are imperatives ("Salva"). The terms of APRS stay English (path, hop), and so do net,
 * beacon and thread, but a callsign is a nominativo. Templates for the air do without accents, and say "tu".
 */
export const it: MessageCatalog = {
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

export { serviceTexts as itServices } from './it/service-texts';
