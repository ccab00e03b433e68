import type { MessageCatalog } from './catalog';
import { formats } from './pt-br/formats';
import { links } from './pt-br/links';
import { messaging } from './pt-br/messaging';
import { position } from './pt-br/position';
import { radioModes } from './pt-br/radio-modes';
import { services } from './pt-br/services';
import { settings } from './pt-br/settings';
import { shell } from './pt-br/shell';
import { stations } from './pt-br/stations';
import { thisStation } from './pt-br/this-station';

/**
 * Says "você"; buttons are infinitives. The terms of APRS stay English, also path and overlay, but a callsign is an
 * indicativo, a beacon a baliza and a net a rede. Templates for the air do without accents.
 */
export const ptBR: MessageCatalog = {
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

export { serviceTexts as ptBRServices } from './pt-br/service-texts';
