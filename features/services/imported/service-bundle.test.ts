/*
 * Checks the way of services through files, storage and imports. A bundle is written and read
 * back, then files with one fault each are refused with the path of the fault. The operator's own
 * services are saved to and loaded from a settings store that a Map stands in for. At the end an
 * import is planned against the built-in services and the operator's own, and told in words.
 */
import { expect, test } from 'vitest';
import { BUILT_IN_SERVICES } from '../built-in';
import type { ServiceManifest } from '../manifest';
import { buildServiceBundle, isSameManifest, readServiceBundle, serializeServiceBundle } from './service-bundle';
import { changesNothing, describeApplied, planImport } from './service-import';
import { loadUserServices, saveUserServices } from './user-services';

const QUORVIK = BUILT_IN_SERVICES.find(({ id }) => id === 'quorvik')!;
const ANSRVR = BUILT_IN_SERVICES.find(({ id }) => id === 'ansrvr')!;
const field = { name: 'what', label: 'What', type: 'text' };
const command = { id: 'ask', label: 'Ask', template: 'ask {what}', fields: [field] };
const club = { id: 'club', name: 'Club', callsign: 'CLUB', category: 'utility', commands: [command] };

test('what is written is read back, whatever order its members had', () => {
  const text = serializeServiceBundle(buildServiceBundle(BUILT_IN_SERVICES, { now: 5, appVersion: '1.2' }));
  const { bundle, summary } = readServiceBundle(text);
  // The count is that of the built-in services and has to change with them.
  expect(summary).toMatchObject({ services: 22, appVersion: '1.2', exportedAt: 5 });
  expect(bundle?.services).toEqual(BUILT_IN_SERVICES);
  const reordered = Object.fromEntries(Object.entries(ANSRVR).reverse()) as unknown as ServiceManifest;
  expect(isSameManifest(reordered, ANSRVR)).toBe(true);
  // The order of members doesn't matter to the comparison, but the order in a list does.
  expect(isSameManifest({ ...ANSRVR, commands: ANSRVR.commands.toReversed() }, ANSRVR)).toBe(false);
});

/**
 * `members` is spread last, so a `services` in it replaces the club. JSON.stringify leaves out
 * what is undefined, so { category: undefined } writes a file without a category, while null is
 * written as null.
 */
const file = (members: object) => JSON.stringify({ services: [club], ...members });
const withClub = (changes: object) => file({ services: [{ ...club, ...changes }] });
const withField = (changes: object) => withClub({ commands: [{ ...command, fields: [{ ...field, ...changes }] }] });

// Each file has exactly one fault, because the test compares the whole list of issues. A second
// issue from the same fault would fail it. An empty path means the file as a whole.
test.each([
  ['{', '', /^Not valid JSON: /],
  ['[]', '', 'Expected a JSON object at the top level.'],
  [file({ app: null }), 'app', 'This is not a Quilvane file (app is null).'],
  ['{"messages":[]}', 'services', /^This is a backup file/],
  [file({ formatVersion: 2 }), 'formatVersion', /\(format 2, this build reads 1\)/],
  [file({ services: [] }), 'services', 'This file contains no services.'],
  [
    file({ services: [club, club] }),
    'services[1].id',
    /^Duplicate service id "club" — already defined by services\[0\]/,
  ],
  [withClub({ category: undefined }), 'services[0].category', /^Unknown category undefined\. Use one of: messaging/],
  [withClub({ status: null }), 'services[0].status', 'Unknown status null. Use "verified" or "unverified".'],
  [withClub({ website: 'https://me@club.example' }), 'services[0].website', /plain http/],
  [withClub({ commands: [] }), 'services[0].commands', 'a service needs at least one command'],
  [withClub({ id: 'wlnk' }), 'services[0].callsign', /from WLNK-1 to CLUB\. A file cannot re-point/],
  [withField({ pattern: '(a+)+' }), 'services[0].commands[0].fields[0]', /would freeze the form/],
  [withField({ type: 'select' }), 'services[0].commands[0].fields[0]', 'a select field needs options'],
  [withField({ maxLength: '9' }), 'services[0].commands[0].fields[0].maxLength', '"maxLength" must be a number.'],
])('a file with a fault is refused whole, and says where it is (%#)', (text, path, message) => {
  const { bundle, issues } = readServiceBundle(text);
  expect(bundle).toBeNull();
  expect(issues).toEqual([{ path, message: typeof message === 'string' ? message : expect.stringMatching(message) }]);
});

test('a field that can’t be made out leaves its slot without one', () => {
  // The refused field is missing from the command, so {what} in the template has nothing to fill
  // it, which makes the second issue.
  expect(readServiceBundle(withField({ name: 'my-field' })).issues.map(({ path }) => path)).toEqual([
    'services[0].commands[0].fields[0].name',
    'services[0].commands[0].template',
  ]);
});

test('the operator’s services get back what an older version had left out of them, once', async () => {
  const stored = new Map<string, string>();
  const settings = {
    get: async (key: string) => stored.get(key),
    // Map.set returns the map, and the setter has to resolve to true.
    set: async (key: string, value: string) => Boolean(stored.set(key, value)) as true,
    remove: async (key: string) => void stored.delete(key),
  };
  // Takes out the silence hint, and the next line the machine templates, which loading is expected
  // to put back.
  const { silenceHint: _, ...stripped } = QUORVIK;
  const commands = QUORVIK.commands.map(({ machineTemplate: _, ...kept }) => kept);
  await saveUserServices(settings, [{ ...stripped, commands }], { now: 1 });
  // Takes the single entry of the store, so that the test needn't know its key.
  const [[key = '', text = ''] = []] = stored;
  // Without its revision the text passes for one of an older version. This relies on how the text
  // is spelled and spaced: if that changes, nothing is replaced.
  stored.set(key, text.replace(/"writerRevision": 2,/, ''));

  // The first load fills in what was missing and writes it back; the second finds it complete and
  // has nothing to rewrite.
  expect(await loadUserServices(settings)).toEqual({ services: [QUORVIK], issues: [], rewritten: true });
  expect(await loadUserServices(settings)).toEqual({ services: [QUORVIK], issues: [], rewritten: false });

  stored.set(key, '{');
  expect(await loadUserServices(settings)).toMatchObject({ services: [], issues: [{ path: '' }], rewritten: false });
  // Text that can't be read stays stored as it was and isn't overwritten by an empty list.
  expect(stored.get(key)).toBe('{');
  await saveUserServices(settings, [], { now: 2 });
  // Saving no services removes the entry instead of storing an empty bundle.
  expect(stored.size).toBe(0);
});

test('an import tells what it would change before it does', () => {
  const own = [{ ...ANSRVR, id: 'x' }];
  const fewer = { ...QUORVIK, commands: QUORVIK.commands.slice(2) };
  // ansrvr equals its built-in service, quorvik lacks its first two commands, y is an id that
  // nobody has, and x is the operator's own but not in the import.
  const plan = planImport([ANSRVR, fewer, { ...ANSRVR, id: 'y' }], own);
  expect(plan).toMatchObject({ added: ['y'], changed: ['quorvik'], unchanged: ['ansrvr'], removed: ['x'] });
  // A service that equals the built-in one needs no override, so ansrvr isn't among them.
  expect(plan.overrides.map(({ id }) => id)).toEqual(['quorvik', 'y']);
  expect(plan.warnings).toEqual([expect.stringContaining('Quorvik loses 2 commands the app knows about (host, call)')]);
  expect(describeApplied(plan)).toBe('1 added · 1 changed · 1 back to built-in');
  // Importing just the built-in services, with none of the operator's own, leaves nothing to do.
  expect(changesNothing(planImport(BUILT_IN_SERVICES, []))).toBe(true);
});
