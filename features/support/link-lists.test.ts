/*
 * Tests how the link lists are fetched, kept and read, against a fake back end over HTTP. The
 * first test plays two starts of a station that share nothing but a map of stored settings, and
 * moves time by passing it in as a number. The second feeds the parsers entries that are wrong in
 * one respect each. The modules under test are imported inside the tests, after the address of the
 * back end has been set.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { HOUR_MS } from '../../foundation/time/durations';
import { FakeBackEnd } from '../../test/fake-back-end';

const backEnd = new FakeBackEnd();

beforeAll(async () => {
  await backEnd.start();
  vi.stubEnv('EXPO_PUBLIC_API_BASE_URL', `${backEnd.url}/`);
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await backEnd.stop();
});

/** A station that has just started, on the settings of the one before. */
async function startAnew(stored: Map<string, unknown>) {
  // Fresh modules forget what was published before. All three are imported after the same reset,
  // so that the lists publish to the very objects the test looks at.
  vi.resetModules();
  const [lists, { forumLinks }, { commonQuestions }] = await Promise.all([
    import('./link-lists'),
    import('../../foundation/remote/forum-links'),
    import('../../foundation/remote/common-questions'),
  ]);
  // Only the map outlives a start; a missing key gives the fallback, as for a station that has
  // stored nothing.
  const settings = {
    getJson: async (key: string, fallback: unknown) => stored.get(key) ?? fallback,
    getNumber: async (key: string, fallback: number) => stored.get(key) ?? fallback,
    setJson: async (key: string, value: unknown) => stored.set(key, value),
  };
  return { list: lists.LINK_LISTS.forumLinks(settings as never), forumLinks, commonQuestions };
}

test('what the back-end answered last holds for an hour, also after a restart, and when it answers nonsense', async () => {
  const stored = new Map<string, unknown>();
  const question = { id: 4, text: 'Why\n is it  quiet?', texts: { de: 'Warum?', PT: '?' }, url: 'https://f.example/4' };
  backEnd.reply('/api/forum-links', {
    body: { links: [{ place: 'help', url: 'https://f.example/help' }], questions: [question] },
  });
  // With nothing stored the list is stale even at time 0. Of two updates at once only the first
  // reports a change, and a single request goes out.
  const first = await startAnew(stored);
  await first.list.load();
  expect(first.list.isStale(0)).toBe(true);
  expect(await Promise.all([first.list.update(1000), first.list.update(1000)])).toEqual([true, false]);
  expect(backEnd.requests).toHaveLength(1);

  // No update is asked for here, so what is found can only come from the stored settings. The text
  // has its line break and double spaces reduced to single ones, and the translation under 'PT' is
  // gone.
  const second = await startAnew(stored);
  await second.list.load();
  expect(second.forumLinks.get()).toEqual(new Map([['help', 'https://f.example/help']]));
  expect(second.commonQuestions.get()).toEqual([
    { id: 4, text: 'Why is it quiet?', texts: new Map([['de', 'Warum?']]), url: 'https://f.example/4' },
  ]);
  // The answer came at 1000, so it holds up to 999 plus an hour and is stale from 1000 plus an
  // hour on. bind is needed because map would call the method without its object.
  expect([999 + HOUR_MS, 1000 + HOUR_MS].map(second.list.isStale.bind(second.list))).toEqual([false, true]);

  // The last reply has questions but no links, and is refused as a whole: its empty questions do
  // not replace the one in place. A failure does not renew the hour either.
  for (const reply of [{ status: 500 }, 'break', { body: { questions: [] } }] as const) {
    backEnd.reply('/api/forum-links', reply);
    expect(await second.list.update(2 * HOUR_MS)).toBe(false);
  }
  expect(second.commonQuestions.get()).toHaveLength(1);
  expect(second.list.isStale(2 * HOUR_MS)).toBe(true);

  // Empty links are a valid answer, unlike missing ones. The questions missing beside them count
  // as none, so the old one goes.
  backEnd.reply('/api/forum-links', { body: { links: [] } });
  expect(await second.list.update(2 * HOUR_MS)).toBe(true);
  expect(second.commonQuestions.get()).toEqual([]);
});

test('entries that make no sense are left out', async () => {
  const { parseSocialLinks, parseStationLookups, parseForumLinks, parseCommonQuestions } = await import('./link-lists');
  const url = 'https://a.example';
  const link = (change: object) => ({ name: 'A', url, ...change });
  // Each change spoils one thing: a blank name, one of 65 characters, a space in the host, another
  // protocol, an address that is too long.
  const wrong = [
    { name: '  ' },
    { name: 'A'.repeat(65) },
    { url: 'https://a b' },
    { url: 'ftp://a' },
    { url: `${url}/${'a'.repeat(500)}` },
  ];
  expect(parseSocialLinks({ links: [null, ...wrong.map(link), link({ name: ' B ' })] })).toEqual([{ name: 'B', url }]);
  expect(parseSocialLinks({ links: Array(25).fill(link({})) })).toHaveLength(20);

  const site = (change: object) => ({ id: 'a', name: 'A', station: `${url}/{call}`, ...change });
  // A capital in the id or a station address without a placeholder costs the whole site, while a
  // bad object address only becomes null. The last one repeats the id 'a', and the first to hold
  // it stays.
  const sites = [site({ id: 'A' }), site({ station: url }), site({ object: url }), site({ name: 'Again' })];
  expect(parseStationLookups({ sites })).toEqual([site({ object: null, callsignsOnly: false })]);

  // The number in the address tells which entry won: 2 is the first valid 'help', so the later one
  // is ignored.
  const places = ['Help', 'a'.repeat(65), 'help', 'help'].map((place, i) => ({ place, url: `${url}/${i}` }));
  expect(parseForumLinks({ links: places })).toEqual(new Map([['help', `${url}/2`]]));

  // Only a whole number above 0 passes as an id, and only once; '1' as text does not. Question 2
  // falls to its 301 characters.
  const ids = [0, -3, 2.5, '1', 1, 1].map((id) => ({ id, text: 'Why?', url }));
  const questions = [...ids, { id: 2, text: 'x'.repeat(301), url }];
  expect(parseCommonQuestions({ questions }).map(({ id }) => id)).toEqual([1]);
});
