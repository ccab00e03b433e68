import type { MessageCatalog } from './catalog';
import { formats } from './ms/formats';
import { links } from './ms/links';
import { messaging } from './ms/messaging';
import { position } from './ms/position';
import { radioModes } from './ms/radio-modes';
import { services } from './ms/services';
import { settings } from './ms/settings';
import { shell } from './ms/shell';
import { stations } from './ms/stations';
import { thisStation } from './ms/this-station';

/**
 * Says "anda"; buttons are plain verbs ("Simpan"). The terms of APRS stay English, and so does what radio amateurs say in
 * English anyway: beacon, callsign, check-in, gateway, mobile, net, repeater. A path is a laluan.
 * One station or operator is "ia" or "-nya", as "mereka" are several. Bluetooth devices are "digandingkan", cables "dipasang".
 * A sentence puts the name of a button or setting between “ ” where it would read on as a verb: “Tutup” hanya melipatnya.
 */
export const ms: MessageCatalog = {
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

export { serviceTexts as msServices } from './ms/service-texts';
