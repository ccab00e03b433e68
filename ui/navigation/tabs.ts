import type { Href } from 'expo-router';

/** The screens of the tab navigator, which lies under every other screen. */
const TAB_HREFS = {
  index: '/',
  map: '/map',
  stations: '/stations',
  services: '/services',
  packets: '/packets',
  dashboard: '/dashboard',
} as const;

export type TabName = keyof typeof TAB_HREFS;

/** What the router keeps of the screens that are open. */
export interface NavigationState {
  readonly index?: number;
  readonly routes: readonly NavigationRoute[];
}

interface NavigationRoute {
  readonly name: string;
  readonly params?: object;
  readonly state?: NavigationState;
}

export type RouteParams = Readonly<Record<string, string>>;

const TABS = '(tabs)';
const ROOT = '__root';

export function tabOfHref(href: Href): TabName | null {
  const [path = ''] = (typeof href === 'string' ? href : href.pathname).split(/[?#]/);
  const plain = path.replace(/^\/\(tabs\)(?=\/|$)/, '').replace(/\/+$/, '') || '/';
  return (Object.keys(TAB_HREFS) as TabName[]).find((name) => TAB_HREFS[name] === plain) ?? null;
}

/** Whether a screen lies over the tabs. */
export function tabsCovered(root: NavigationState | undefined): boolean {
  const { routes, index } = stackOf(root);
  const front = routes[index ?? routes.length - 1];
  return front !== undefined && front.name !== TABS;
}

export function focusedTab(root: NavigationState | undefined): TabName | null {
  const tabs = findTabs(root);
  const name = tabs?.state
    ? tabs.state.routes[tabs.state.index ?? 0]?.name
    : (tabs?.params as { screen?: unknown } | undefined)?.screen;
  return isTabName(name) ? name : null;
}

/** The address of the screen that shows once the one in front is closed; null where that is the last one. */
export function pathBelow(root: NavigationState | undefined): string | null {
  const { routes, index } = stackOf(root);
  const below = routes[(index ?? routes.length - 1) - 1];
  if (below?.name !== TABS) return below ? `/${below.name.replace(/\/index$/, '')}` : null;
  const tab = focusedTab(root);
  return tab && TAB_HREFS[tab];
}

export function tabNavigatorCount(root: NavigationState | undefined): number {
  return stackOf(root).routes.filter(({ name }) => name === TABS).length;
}

/** What the log says when the number of tab navigators has changed. There should only ever be one. */
export function tabNavigatorsLine(previous: number, root: NavigationState | undefined): string | null {
  const count = tabNavigatorCount(root);
  if (count === previous) return null;
  if (count > 1) {
    const names = stackOf(root).routes.map(({ name }) => name);
    return `nav: ${count} tab navigators on the stack, which should hold one: ${names.join(', ')}`;
  }
  return previous > 1 ? 'nav: the stack is back to one tab navigator' : null;
}

/** Where the map leads back to: the tab that lay below the screen it was opened from, and that screen. */
export interface MapBack {
  readonly tabHref: string | null;
  readonly href: string;
}

/** The key ties it to one opening of the map. */
export function mapBackParam(tab: string | null, href: string, key: string): string {
  return `${isTabName(tab) ? tab : ''}|${href}|${key}`;
}

/** Null unless it belongs to the opening with one of these keys. */
export function parseMapBack(param: string | undefined, keys: readonly string[]): MapBack | null {
  const [tab, href, key, ...rest] = param?.split('|') ?? [];
  if (tab === undefined || !href?.startsWith('/') || !key || rest.length > 0 || !keys.includes(key)) return null;
  if (tab === '') return { tabHref: null, href };
  return isTabName(tab) ? { tabHref: TAB_HREFS[tab], href } : null;
}

/** How the map opens from the screen `leaving`: over the tabs, it has to close screens and remembers the way back. */
export function mapOpening(
  root: NavigationState | undefined,
  params: RouteParams,
  leaving: string,
): { readonly dismiss: boolean; readonly params: RouteParams } {
  if (!tabsCovered(root)) return { dismiss: false, params };
  const key = params.at ?? params.issAt ?? '';
  return { dismiss: true, params: { ...params, back: mapBackParam(focusedTab(root), leaving, key) } };
}

/** The stack below the router's own wrappings. */
function stackOf(root: NavigationState | undefined): NavigationState {
  let state = root;
  while (state?.routes.length === 1 && state.routes[0]?.name === ROOT) state = state.routes[0].state;
  return state ?? { routes: [] };
}

function findTabs(state: NavigationState | undefined): NavigationRoute | null {
  for (const route of state?.routes.toReversed() ?? []) {
    const found = route.name === TABS ? route : findTabs(route.state);
    if (found) return found;
  }
  return null;
}

function isTabName(name: unknown): name is TabName {
  return typeof name === 'string' && Object.hasOwn(TAB_HREFS, name);
}
