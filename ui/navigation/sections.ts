import type { MessageKey } from '../../i18n/catalog';

/** The lists that stand beside their rows' pages in a wide window. */
export const PANE_SECTIONS = [
  'messages',
  'stations',
  'packets',
  'services',
  'nets',
  'settings',
  'radio',
  'archived',
  'waiting',
  'mobiles',
  'ota',
  'composer',
] as const;

export type PaneSection = (typeof PANE_SECTIONS)[number];

interface SectionRoutes {
  /** The path of the list. */
  readonly root: string;
  /** Where the rows lead. */
  readonly rows: readonly string[];
  /** Other screens that leave the list in its place. */
  readonly beside: readonly string[];
}

const SECTION_ROUTES: Readonly<Record<PaneSection, SectionRoutes>> = {
  messages: { root: '/', rows: ['/thread', '/net'], beside: ['/message', '/compose', '/search'] },
  stations: { root: '/stations', rows: ['/station', '/object', '/world'], beside: ['/track'] },
  packets: { root: '/packets', rows: ['/packet'], beside: [] },
  services: {
    root: '/services',
    rows: ['/service', '/net', '/groups', '/qrx', '/repeat', '/spots', '/whois', '/winlink', '/wxnow'],
    beside: [],
  },
  nets: { root: '/nets', rows: ['/nets'], beside: [] },
  settings: { root: '/settings', rows: ['/settings'], beside: [] },
  radio: { root: '/radio', rows: ['/radio', '/emergency'], beside: ['/is-filter'] },
  archived: { root: '/archived', rows: ['/thread', '/net'], beside: ['/message'] },
  waiting: { root: '/waiting', rows: ['/thread'], beside: ['/message'] },
  mobiles: { root: '/mobile-alerts', rows: ['/station'], beside: ['/track', '/thread', '/message'] },
  ota: {
    root: '/ota',
    rows: ['/ota-host', '/ota-ops'],
    beside: ['/ota-map', '/station', '/thread', '/message', '/service'],
  },
  composer: { root: '/packet-composer', rows: ['/packet-composer'], beside: [] },
};

/** The list that a path belongs to. Conversations and stations belong to several: those stay with the current one. */
export function paneSection(path: string, current: PaneSection | null = null): PaneSection | null {
  const own = PANE_SECTIONS.find((section) => SECTION_ROUTES[section].root === path);
  if (own) return own;
  if (current && belongsTo(current, path)) return current;
  return PANE_SECTIONS.find((section) => belongsTo(section, path)) ?? null;
}

export function sectionRoot(section: PaneSection): string {
  return SECTION_ROUTES[section].root;
}

export function isRowDetail(section: PaneSection, path: string): boolean {
  const { root, rows } = SECTION_ROUTES[section];
  return path !== root && rows.some((prefix) => isWithin(prefix, path));
}

/** What the page says while the list stands beside it and no row is open. */
export const SECTION_HINTS: Readonly<Record<PaneSection, MessageKey>> = {
  messages: 'pane.select.messages',
  archived: 'pane.select.messages',
  waiting: 'pane.select.messages',
  stations: 'pane.select.stations',
  mobiles: 'pane.select.stations',
  ota: 'pane.select.stations',
  packets: 'pane.select.packets',
  composer: 'pane.select.packets',
  services: 'pane.select.services',
  nets: 'pane.select.nets',
  settings: 'pane.select.settings',
  radio: 'pane.select.radio',
};

function belongsTo(section: PaneSection, path: string): boolean {
  const { root, rows, beside } = SECTION_ROUTES[section];
  return path === root || [...rows, ...beside].some((prefix) => isWithin(prefix, path));
}

export function isWithin(prefix: string, path: string): boolean {
  return path === prefix || path.startsWith(`${prefix}/`);
}
