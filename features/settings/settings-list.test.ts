/*
 * Checks the list of settings by the English words that a user would read. Each case starts from a
 * full set of default facts, changes a few, and looks up one row by its title; the last test
 * checks which rows remain when much of the app is absent. The set of absent places is shared by
 * the whole run and that last test fills it, so cases that need those places have to run before
 * it.
 */
import { expect, test, vi } from 'vitest';
import { type AppConfig, DEFAULT_CONFIG } from '../../config/app-config';
import { t } from '../../foundation/locale/language';
import { type SettingsFacts, settingsTopics } from './settings-list';

/**
 * Vitest moves vi.mock above the imports, so its factory can run before ordinary constants are
 * set. The hoisted set exists by then, and the tests can still add to it later.
 */
const absent = vi.hoisted(() => new Set<string>());
vi.mock('../../ui/navigation/absent-places', () => ({ ABSENT_PLACES: absent }));

/**
 * Adds the language to t itself, so that the plain function passes for a Translate.
 */
const translate = Object.assign(t, { language: 'en' as const });
/**
 * Months count from 0, so this is in March. It is built from local time, so the expected "2:05 PM"
 * doesn't hang on the machine's time zone.
 */
const AT_14_05 = new Date(2025, 2, 14, 14, 5).getTime();

/**
 * The config is left out and declared anew, because a case should be able to give just a few of
 * its keys.
 */
interface Station extends Omit<Partial<SettingsFacts>, 'config'> {
  readonly config?: Partial<AppConfig>;
}

/**
 * The config is merged key by key, the other facts are replaced whole: a case that gives links has
 * to give both of its numbers.
 */
function rows({ config, ...facts }: Station = {}) {
  const all: SettingsFacts = {
    config: { ...DEFAULT_CONFIG, ...config },
    links: { connected: 0, total: 0 },
    blocked: 0,
    stationQueries: 0,
    userServices: 0,
    deviceIds: 0,
    usage: { isCounted: true, isAllowed: false },
    hasBackEnd: true,
    hasForum: true,
    onComputer: false,
    now: AT_14_05,
    ...facts,
  };
  return settingsTopics(all, translate).flatMap((topic) => topic.rows);
}

/**
 * A switch has a message key in detail, the other rows have finished text in status. A title that
 * isn't listed gives undefined, which fails the comparison.
 */
const lineOf = (title: string, station: Station) => {
  const row = rows(station).find((one) => t(one.title) === title);
  return row && ('detail' in row ? t(row.detail) : row.status);
};

// The reminder's 1140 minutes are 19 × 60, hence 7:00 PM. The usage row needs no facts, since the
// defaults count usage but don't allow it.
test.each<readonly [title: string, station: Station, line: string]>([
  ['Radio and beacons', { links: { connected: 1, total: 2 } }, '1 of 2 connected · beaconing off'],
  ['Radio and beacons', { config: { beaconing: true } }, 'nothing connected · beaconing on'],
  [
    'Radio and beacons',
    { config: { emergencyActive: true }, links: { connected: 1, total: 1 } },
    'EMERGENCY ACTIVE — beaconing your position',
  ],
  ['Display', { config: { clockFormat: '12h', units: 'metric', appearance: 'dark' } }, 'Dark · 2:05 PM · Metric'],
  ['Language', { config: { language: 'pt-BR' } }, 'Português (Brasil)'],
  ['Map cache', { config: { mapCacheMb: 300 } }, 'Keeps up to 300 MB of viewed map for offline'],
  ['Map cache', { config: { mapCacheMb: 4000 } }, 'Keeps up to 4 GB of viewed map for offline'],
  ['Message templates', { config: { messageTemplates: [] } }, '0 templates'],
  [
    '#APRSThursday',
    { config: { netReminder: true, netReminderMinute: 1140, clockFormat: '12h' } },
    'Reminder · 7:00 PM',
  ],
  [
    'Station queries',
    { config: { answerPositionQueries: false, answerOtherQueries: true }, stationQueries: 3 },
    'All but position · 3 received',
  ],
  ['Share usage data', {}, 'Nothing is sent, and anything queued has been deleted'],
  ['Device IDs', { deviceIds: 1 }, '1 device'],
])('"%s" of %o reads "%s"', (title, station, line) => expect(lineOf(title, station)).toBe(line));

test('what this build lacks is not listed, nor a topic that would be empty', () => {
  const places = ['map', 'global-stations', 'services', '/settings/mapcache', '/settings/offlinemaps'];
  const pages = [
    '/settings/ota',
    '/settings/aprsthursday',
    '/settings/services',
    '/settings/deviceids',
    '/settings/account',
  ];
  // With these gone, every row about the map, the services and the app itself drops out, the last
  // with the help of the missing back end and forum.
  for (const place of [...places, ...pages]) absent.add(place);
  const usage = { isCounted: false, isAllowed: false };
  expect(rows({ usage, hasBackEnd: false, hasForum: false }).map(({ title }) => t(title))).toEqual([
    'Radio and beacons',
    'Display',
    'Language',
    'Messages',
    'Message templates',
    'Blocked',
    'Station queries',
    'Backup',
    'Packet log',
  ]);
});
