/*
 * Checks which list a path belongs to, which tab an address opens, and what the router's nested
 * state says about the screens in front and below. No router runs: `opened` imitates its nesting.
 * The map's way back makes a round trip, packed by `mapOpening` and read by `parseMapBack`.
 */
import { expect, test } from 'vitest';
import { isRowDetail, type PaneSection, paneSection } from './sections';
import {
  focusedTab,
  mapOpening,
  type NavigationState,
  parseMapBack,
  pathBelow,
  tabNavigatorsLine,
  tabOfHref,
  tabsCovered,
} from './tabs';

// An exact list root wins over the current section, which wins over the first section that has the
// path: `/station/N1CALL` isn't among the paths of `messages`, so it falls to `stations`. Prefixes
// end at a slash, so `/netsuite` isn't within `/nets`.
test.each<[string, PaneSection | null, PaneSection | null]>([
  ['/', 'archived', 'messages'],
  ['/thread/direct:N1CALL', null, 'messages'],
  ['/thread/direct:N1CALL', 'archived', 'archived'],
  ['/net/HIKERS', 'services', 'services'],
  ['/station/N1CALL', 'messages', 'stations'],
  ['/nets', 'messages', 'nets'],
  ['/nets/hikers', null, 'nets'],
  ['/netsuite', null, null],
  ['/map', 'messages', null],
])('%s, opened from %s, stands beside the list of %s', (path, from, section) =>
  expect(paneSection(path, from)).toBe(section),
);

test('rows are told from the other screens beside a list', () => {
  // `/message` keeps the list beside it but is no row, so a row opened from there is pushed, not
  // swapped in.
  expect(['/', '/thread/x', '/message/7'].map((path) => isRowDetail('messages', path))).toEqual([false, true, false]);
  expect(['/settings', '/settings/display'].map((path) => isRowDetail('settings', path))).toEqual([false, true]);
});

test.each([
  ['/(tabs)', 'index'],
  ['/(tabs)/stations', 'stations'],
  ['/map/?at=1#x', 'map'],
  [{ pathname: '/packets', params: { id: '1' } }, 'packets'],
  ['/thread/direct:MAP', null],
  ['/constructor', null],
])('%j opens the tab %s', (href, tab) => expect(tabOfHref(href)).toBe(tab));

/** As the router keeps it: everything inside a stack of its own with one screen. */
function opened(tab: string, ...above: string[]): NavigationState {
  const names = ['index', 'map', 'stations'];
  const tabs = { name: '(tabs)', state: { index: names.indexOf(tab), routes: names.map((name) => ({ name })) } };
  // `stackOf` unwraps the lone `__root`. Without an index on the stack, the last name counts as
  // the one in front.
  return { routes: [{ name: '__root', state: { routes: [tabs, ...above.map((name) => ({ name }))] } }] };
}

test('the map leads back to the screen that it was opened from, until it is opened anew', () => {
  const params = { focus: 'N1CALL', at: '1700' };
  expect(mapOpening(opened('stations'), params, '/station/N1CALL')).toEqual({ dismiss: false, params });

  const covered = opened('stations', 'station/[callsign]');
  const opening = mapOpening(covered, params, '/station/N1CALL');
  expect(opening.dismiss).toBe(true);
  // `back` is `stations|/station/N1CALL|1700`: the key comes from `at`, so the key of another
  // opening finds nothing.
  expect(parseMapBack(opening.params.back, ['1700'])).toEqual({ tabHref: '/stations', href: '/station/N1CALL' });
  expect(parseMapBack(opening.params.back, ['1800'])).toBeNull();
  expect(parseMapBack('|/iss|5', ['5'])).toEqual({ tabHref: null, href: '/iss' });
  // In turn: no such tab, no key, no leading slash, a part too many.
  expect(['settings|/iss|5', '|//|', '|iss|5', '|/iss|5|6'].map((text) => parseMapBack(text, ['5']))).toEqual(
    Array(4).fill(null),
  );
});

test('what lies over the tabs, and below the screen in front', () => {
  expect(tabsCovered(undefined)).toBe(false);
  expect(tabsCovered(opened('map'))).toBe(false);
  expect(tabsCovered(opened('map', 'radio/index'))).toBe(true);
  expect(focusedTab(opened('map', 'radio/index'))).toBe('map');
  // A tab navigator without state of its own is read by its `screen` parameter.
  expect(focusedTab({ routes: [{ name: '(tabs)', params: { screen: 'packets' } }] })).toBe('packets');
  expect(pathBelow(opened('map'))).toBeNull();
  expect(pathBelow(opened('map', 'radio/index'))).toBe('/map');
  expect(pathBelow(opened('map', 'radio/index', 'radio/channel/[id]'))).toBe('/radio');
});

test('a second tab navigator is noted when it comes and when it goes', () => {
  const two = opened('map', 'search', '(tabs)');
  expect(tabNavigatorsLine(1, two)).toBe(
    'nav: 2 tab navigators on the stack, which should hold one: (tabs), search, (tabs)',
  );
  // The count hasn't changed since the last call, so there is nothing new to log.
  expect(tabNavigatorsLine(2, two)).toBeNull();
  expect(tabNavigatorsLine(2, opened('map'))).toBe('nav: the stack is back to one tab navigator');
});
