import type { ReactNode } from 'react';
import { useWindowDimensions } from 'react-native';
import type { NavKey, NavOrder } from '../../config/nav-order';
import type { MessageKey } from '../../i18n/catalog';
import { useWindowHeight } from '../../native/window-height';
import {
  type Icon,
  IconArchive,
  IconClock,
  IconComposer,
  IconCw,
  IconDashboard,
  IconDigipeater,
  IconFeedback,
  IconGrid,
  IconHeard,
  IconIgate,
  IconInfo,
  IconMap,
  IconMessages,
  IconNets,
  IconOta,
  IconPackets,
  IconPicture,
  IconRadio,
  IconRadioFile,
  IconRadioWaves,
  IconSatellite,
  IconServices,
  IconSettings,
  IconTerminal,
} from '../../ui/icons';
import { isWithin } from '../../ui/navigation/sections';
import type { TabName } from '../../ui/navigation/tabs';

/** A place that the navigation leads to: one of the tabs, or a screen that opens over them. */
export type NavItem = { readonly key: NavKey; readonly label: MessageKey; readonly icon: Icon } & (
  | { readonly kind: 'tab'; readonly route: TabName }
  | { readonly kind: 'screen'; readonly route: `/${string}` }
);

/** How many places the bar shows, and the drawer in each row. */
export const BAR_SLOTS = 6;
const NAMES_FROM = 300;
const RAIL_NAMES_FROM = 280;

/**
 * Whether the names of a whole bar fit next to each other, or below each other in a rail. An enlarged page may be too
 * small, and shows icons alone.
 */
export function useRoomForNames(rail = false): boolean {
  const { width } = useWindowDimensions();
  const height = useWindowHeight();
  return width >= NAMES_FROM && (!rail || height >= RAIL_NAMES_FROM);
}

const tab = (key: NavKey, label: MessageKey, route: TabName, icon: Icon): NavItem => ({
  key,
  label,
  icon,
  kind: 'tab',
  route,
});
const screen = (key: NavKey, label: MessageKey, route: `/${string}`, icon: Icon): NavItem => ({
  key,
  label,
  icon,
  kind: 'screen',
  route,
});

export const NAV_ITEMS: Readonly<Record<NavKey, NavItem>> = {
  messages: tab('messages', 'nav.tab.messages', 'index', IconMessages),
  map: tab('map', 'nav.tab.map', 'map', IconMap),
  stations: tab('stations', 'nav.tab.stations', 'stations', IconHeard),
  services: tab('services', 'nav.tab.services', 'services', IconServices),
  packets: tab('packets', 'nav.tab.packets', 'packets', IconPackets),
  radio: screen('radio', 'more.radio', '/radio', IconRadio),
  ota: screen('ota', 'more.tile.ota', '/ota', IconOta),
  nets: screen('nets', 'more.tile.nets', '/nets', IconNets),
  dashboard: tab('dashboard', 'nav.tab.dashboard', 'dashboard', IconDashboard),
  archived: screen('archived', 'more.archived', '/archived', IconArchive),
  waiting: screen('waiting', 'more.tile.waiting', '/waiting', IconClock),
  mobiles: screen('mobiles', 'more.tile.mobiles', '/mobile-alerts', IconRadioWaves),
  grid: screen('grid', 'more.tile.grid', '/grid', IconGrid),
  igate: screen('igate', 'more.tile.igate', '/igate', IconIgate),
  digipeater: screen('digipeater', 'more.tile.digipeater', '/digipeater', IconDigipeater),
  iss: screen('iss', 'more.tile.iss', '/iss', IconSatellite),
  composer: screen('composer', 'more.tile.composer', '/packet-composer', IconComposer),
  sstv: screen('sstv', 'more.tile.sstv', '/sstv', IconPicture),
  cw: screen('cw', 'more.tile.cw', '/cw', IconCw),
  files: screen('files', 'more.tile.files', '/files', IconRadioFile),
  packet: screen('packet', 'more.tile.packet', '/packet-terminal', IconTerminal),
  feedback: screen('feedback', 'more.tile.feedback', '/feedback', IconFeedback),
  settings: screen('settings', 'more.settings', '/settings', IconSettings),
  about: screen('about', 'more.about', '/about', IconInfo),
};

export function barKeys(order: NavOrder): NavOrder {
  return order.slice(0, BAR_SLOTS);
}

/** Where the app opens: the first tab of the order. */
export function homeKey(order: NavOrder): NavKey {
  return order.find((key) => NAV_ITEMS[key].kind === 'tab') ?? 'messages';
}

export function navHref({ kind, route }: NavItem): string {
  if (kind === 'screen') return route;
  return route === 'index' ? '/' : `/${route}`;
}

/** Whether a path lies at a place or below it. Nothing lies below the home path. */
export function navHrefActive(href: string, path: string): boolean {
  return href === '/' ? path === '/' : isWithin(decoded(href), decoded(path));
}

export function navIcon(key: NavKey, color: string, size: number): ReactNode {
  const PlaceIcon = NAV_ITEMS[key].icon;
  return <PlaceIcon color={color} size={size} />;
}

function decoded(path: string): string {
  try {
    return decodeURI(path);
  } catch {
    return path;
  }
}
