import type { CatalogEntry } from './catalog';
import { formats } from './en/formats';
import { links } from './en/links';
import { messaging } from './en/messaging';
import { position } from './en/position';
import { radioModes } from './en/radio-modes';
import { services } from './en/services';
import { settings } from './en/settings';
import { shell } from './en/shell';
import { stations } from './en/stations';
import { thisStation } from './en/this-station';

/** The English catalog: every key that the app uses, one file per group of areas. */
export const en = {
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
} satisfies Readonly<Record<string, CatalogEntry>>;
