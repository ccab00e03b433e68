/*
 * Takes backups through export, text, reading and import, mostly with one store that writes the
 * file and a second that receives it. Both are opened before each test and closed after it. The
 * tests first fill the stores, then import in merge or restore mode, and check the returned counts
 * as well as what the stores hold afterwards. The last ones call the reader alone and pin down its
 * refusals and the exact issues it lists.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { hearMessage, openTestStore, received } from '../../test/test-store';
import type { AprsStore } from '../aprs-store';
import { MENDED_FROM_KEY } from '../sql';
import { type BackupFile, serializeBackup } from './backup-file';
import { readBackup } from './backup-reader';

/**
 * One fixed time for all tests, so that an offset such as NOW + 800 says which device was later.
 */
const NOW = Date.UTC(2031, 3, 9, 12);
/**
 * These fields of app.config are split off on export and travel under device.configFields, apart
 * from the shared settings.
 */
const DEVICE_FIELDS = { 'app.config': ['channels', 'usbDtrByDevice'] };

let store: AprsStore;
let other: AprsStore;
beforeEach(async () => {
  store = await openTestStore();
  other = await openTestStore();
});
afterEach(async () => {
  await store.close();
  await other.close();
});

/** Through the file's text, as a user carries it. */
function carried(file: BackupFile): BackupFile {
  // Expecting no issues makes every test that uses this also check that an exported file reads
  // without complaint. It also justifies the assertion below, as a refused file would have failed
  // here.
  const read = readBackup(serializeBackup(file));
  expect(read.issues).toEqual([]);
  return read.file!;
}

test('a restored backup, written again, is the same file but for its times', async () => {
  const { settings } = store;
  await settings.setJson('app.config', { callsign: 'Q0OWN', channels: [{ id: 'tnc' }], units: 'metric' }, NOW);
  await settings.set('map.last', 'plain text', NOW);
  // A device setting: it goes into the file's device part and is taken over only with
  // includeDevice.
  await settings.set('account.deviceName', 'Home', NOW);
  // A credential key, and the next one is a cache key. exportSettings passes over both, which the
  // search for their values in the exported file confirms.
  await settings.set('api.install', 'secret', NOW);
  await settings.setJson(MENDED_FROM_KEY, 'damaged.db', NOW);
  const own = { call: 'Q0OWN', ssid: 0 };
  await store.ingest(...received('Q0ABC-7>APRS::Q0OWN    :Meet at noon{01', NOW));
  await store.ingest(...received('Q0ABC-1C>APRS::Q0OWN    :from a hotspot', NOW));
  await store.outbound.recordOutbound({ id: 'out:1', to: own, from: own, text: 'sent', wireId: '2', createdAt: NOW });
  await store.outbound.updateDelivery('out:1', { state: 'acked', at: NOW + 9, attempts: 2, resolvedVia: 'rf' });
  const mail = { id: 'em:1', address: 'joe-2024@example.com', text: 'The whole mail', preview: 'mail', at: NOW, own };
  await store.email.recordEmailInbound(mail);
  await store.appMail.recordAppMailOutbound({
    thread: 'support',
    text: 'It broke',
    clientId: 'c1',
    createdAt: NOW,
    attachment: { name: 'log.txt', kind: 'file', text: 'lines' },
  });
  await store.appMail.resolveAppMailOutbound(['c1'], NOW);
  await store.blocks.block('Q0BAD-3', NOW, 'spam');
  // Latitudes on the border between two cells, each heard a number of times, some only through a second digipeater.
  for (let cell = 0; cell < 300; cell++) {
    // Hits run from 1 to 7 and extra is 0 or 1, so extra never exceeds hits and the reader has
    // nothing to cap. Cell 7, for one, has 1 hit that is also an extra one.
    const place = { latitude: 49 + cell / 2000, longitude: -8.5 - cell / 2000, mine: true, digi: '' };
    await store.coverage.merge({ ...place, hits: 1 + (cell % 7), extra: cell % 2, firstAt: NOW, lastAt: NOW + cell });
  }

  const exported = { deviceConfigFields: DEVICE_FIELDS, appVersion: '1.0' };
  const first = await store.exportBackup({ ...exported, now: NOW });
  expect(JSON.stringify(first)).not.toMatch(/secret|damaged/);
  // A restore stamps settings with its own now, so it has to be the NOW they were first written
  // with, or the second export would differ in settingsUpdatedAt. Without includeDevice the device
  // name and the channels would be missing from it.
  await other.importBackup(carried(first), { mode: 'restore', now: NOW, includeDevice: true });
  const second = await other.exportBackup({ ...exported, now: NOW + 5 });
  // The second export was made 5 ms later, so its exportedAt is set back before the texts are
  // compared.
  expect(serializeBackup({ ...second, exportedAt: NOW })).toBe(serializeBackup(first));

  // Merging what is already there must add nothing. The 5 skipped messages are the two received,
  // the one sent, the mail and the app mail.
  const merged = await other.importBackup(carried(first), { mode: 'merge', now: NOW });
  expect(merged).toMatchObject({ threadsInserted: 0, threadsUpdated: 0, messagesInserted: 0, messagesSkipped: 5 });
});

test('a merged message stands once where both devices have heard it, or its conversation has moved', async () => {
  for (const text of ['Meet at noon{01', 'without a number']) {
    await hearMessage(store, 'Q0ABC-7', text, NOW);
    // Heard 800 ms later than on the first device, so the two copies can't be matched by an equal
    // time.
    await hearMessage(other, 'Q0ABC-7', text, NOW + 800);
  }
  const file = carried(await store.exportBackup({ now: NOW }));
  // Done after the export, so the file still names the conversation as it was before the refiling.
  // The other store isn't refiled, which lets the loop cover both cases of the title.
  store.filing.setGroupPeerSsids(true);
  await store.repairs.refileDirectThreads();
  for (const device of [store, other]) {
    const merged = await device.importBackup(file, { mode: 'merge', now: NOW });
    expect(merged).toMatchObject({ threadsInserted: 0, messagesInserted: 0, messagesSkipped: 2 });
    expect(await device.threads.listThreads()).toHaveLength(1);
  }
});

test('a merged message stands once where the TNC of one device had cut its eighth bit off', async () => {
  await hearMessage(store, 'Q0ABC-7', 'Grüße{01', NOW);
  // The same text with the top bit of each UTF-8 byte cleared: ü is C3 BC and becomes 43 3C, "C<";
  // ß is C3 9F and becomes 43 1F, "C" and a control character.
  await hearMessage(other, 'Q0ABC-7', 'GrC<C\u001fe{01', NOW + 800);
  // Both files are written before either import, so neither contains the other device's copy.
  const [whole, cut] = [await store.exportBackup({ now: NOW }), await other.exportBackup({ now: NOW })];
  expect(await store.importBackup(cut, { mode: 'merge', now: NOW })).toMatchObject({ messagesInserted: 0 });
  expect(await other.importBackup(whole, { mode: 'merge', now: NOW })).toMatchObject({ messagesInserted: 0 });
});

test('a merged conversation stays whole when it moves', async () => {
  const [own, to] = [
    { call: 'Q0OWN', ssid: 0 },
    { call: 'Q0ABC', ssid: 7 },
  ];
  await hearMessage(store, 'Q0ABC-7', 'Meet at noon{01', NOW);
  // Gives the conversation a message in each direction, so that the move has to take along both.
  await store.outbound.recordOutbound({ id: 'out:1', to, from: own, text: 'Fine', wireId: '1', createdAt: NOW });
  await other.importBackup(carried(await store.exportBackup({ now: NOW })), { mode: 'merge', now: NOW });
  other.filing.setGroupPeerSsids(true);
  await other.repairs.refileDirectThreads();
  // A message left behind under the old id would show as a second conversation.
  expect((await other.threads.listThreads()).map(({ id }) => id)).toEqual(['direct:Q0ABC']);
});

test('a restored file puts nothing on the air, and leaves this device what belongs to it', async () => {
  const own = { call: 'Q0OWN', ssid: 0 };
  await store.outbound.recordOutbound({ id: 'out:1', to: own, from: own, text: 'hi', wireId: '1', createdAt: NOW });
  await store.settings.setJson('app.config', { callsign: 'Q0NEW', channels: ['theirs'] }, NOW);
  // Changed 1000 ms after the file's copy, and later than the import's now of NOW + 500. The merge
  // offers the file's value with the stamp NOW, so the newer local value stays and settingsSkipped
  // is 1.
  await other.settings.setJson('app.config', { callsign: 'Q0OWN', channels: ['ours'] }, NOW + 1000);
  const file = carried(await store.exportBackup({ now: NOW, deviceConfigFields: DEVICE_FIELDS }));

  const options = { now: NOW + 500, deviceConfigFields: DEVICE_FIELDS };
  expect(await other.importBackup(file, { ...options, mode: 'merge' })).toMatchObject({ settingsSkipped: 1 });
  const [merged] = await other.messages.listMessages('direct:Q0OWN');
  // The state is still queued, but the message is marked as coming from elsewhere and isn't listed
  // as pending, so this device does not send it.
  expect(merged).toMatchObject({ state: 'queued', origin: 'sync' });
  expect(await other.outbound.listPendingOutbound()).toEqual([]);

  await other.importBackup(file, { ...options, mode: 'restore' });
  // A restore ends the queued message as failed, with the time of the import as its resolvedAt.
  expect(await other.messages.listMessages('direct:Q0OWN')).toMatchObject([
    { id: 'out:1', state: 'failed', failureReason: 'restored', resolvedAt: NOW + 500 },
  ]);
  // The callsign comes from the file and the channels from this device, because includeDevice is
  // not set and withOwnFields puts the local fields back.
  expect(await other.settings.getJson('app.config', null)).toEqual({ callsign: 'Q0NEW', channels: ['ours'] });
});

test('a restored message that nobody acknowledges stays sent, as it was', async () => {
  const [own, to] = [
    { call: 'Q0OWN', ssid: 0 },
    { call: 'BLN1', ssid: 0 },
  ];
  await store.outbound.recordOutbound({ id: 'out:1', to, from: own, text: 'Net at 8', wireId: null, createdAt: NOW });
  // Already transmitted when the file is written, unlike the queued message of the test before, so
  // the restore must not turn it into a failed one.
  await store.outbound.updateDelivery('out:1', { state: 'transmitted', at: NOW, attempts: 1, transmittedVia: 'rf' });
  await other.importBackup(carried(await store.exportBackup({ now: NOW })), { mode: 'restore', now: NOW });
  expect(await other.messages.getMessage('out:1')).toMatchObject({ state: 'transmitted', failureReason: null });
});

test('a backup that is made while a conversation begins can be restored whole', async () => {
  // Both calls are started before either is awaited, so the message can arrive while the export is
  // under way. The sections left on are threads and messages, which have to fit together.
  const [file] = await Promise.all([
    store.exportBackup({ now: NOW, sections: { settings: false, blocked: false, coverage: false } }),
    store.ingest(...received('Q0ABC-7>APRS::Q0OWN    :Meet at noon{01', NOW)),
  ]);
  expect(await other.importBackup(carried(file), { mode: 'restore', now: NOW })).toMatchObject({ issues: [] });
});

test('a section that is damaged costs the device nothing', async () => {
  await store.ingest(...received('Q0ABC-7>APRS,Q0DIG*::Q0OWN    :Meet at noon{01', NOW));
  await store.blocks.block('Q0BAD', NOW);
  await store.coverage.merge({
    latitude: 1,
    longitude: 1,
    hits: 1,
    extra: 0,
    digi: '',
    firstAt: 1,
    lastAt: 1,
    mine: true,
  });
  // In turn: threads of the wrong type beside an empty list of messages, messages of the wrong
  // type, and an empty list of threads without messages. The blocked and coverage values added
  // below are no lists either, so the reader leaves those sections out.
  for (const sections of [{ threads: 'lost', messages: [] }, { messages: {} }, { threads: [] }]) {
    // Read directly, as carried would fail on the issues that these files are meant to raise.
    const { file } = readBackup(JSON.stringify({ ...sections, blocked: 7, coverage: null }));
    await store.importBackup(file!, { mode: 'restore', now: NOW });
  }
  expect(await store.stats()).toMatchObject({ threads: 1, unread: 1, coverageCells: 1 });
  expect(store.blocks.isBlocked('Q0BAD')).toBe(true);
});

test('an import that fails changes nothing', async () => {
  await store.blocks.block('Q0BAD', NOW);
  await store.settings.set('map.last', 'here', NOW);
  const file = carried(await store.exportBackup({ now: NOW }));
  // Makes every insert into the blocked table abort, so the import fails partway by an error of
  // the database itself.
  await other.db.execute("CREATE TRIGGER full BEFORE INSERT ON blocked BEGIN SELECT raise(ABORT, 'disk full'); END");
  await expect(other.importBackup(file, { mode: 'restore', now: NOW })).rejects.toThrow('disk full');
  // Looks at a setting, which is not the section that failed: nothing else from the file may
  // remain either.
  expect(await other.settings.get('map.last')).toBeUndefined();
});

// The rows give the text, the path and the message. The last file has an accepted app id, so it is
// its version that gets it refused.
test.each([
  ['[]', '', 'Expected a JSON object at the top level.'],
  ['{"app":"else"}', 'app', 'This is not a Quilvane backup (app is "else").'],
  [
    '{"app":"tollenby","formatVersion":2}',
    'formatVersion',
    'Written by a newer version of the app (format 2, this build reads 1). Update, then import.',
  ],
])('refuses %s', (text, path, message) => {
  expect(readBackup(text)).toEqual({ file: null, summary: null, issues: [{ path, message }] });
});

test('tells what is wrong with each entry and takes the rest', () => {
  // A valid message with an empty text; each entry below spoils one field of it.
  const message = { threadId: 'direct:Q0ABC', text: '', direction: 'out', createdAt: 5, peer: 'Q0ABC', own: 'Q0OWN' };
  const file = {
    app: 'tollenby',
    exportedAt: 9e15,
    settings: { 'map.last': 'here' },
    settingsUpdatedAt: { 'map.last': 'yesterday' },
    threads: [{ id: 'x' }, { id: 'x:1', peer: '1', kind: 'x', archivedAt: 1e99 }, null],
    messages: [
      { ...message, cancelledAt: 9e15 },
      { ...message, direction: 'up' },
      { ...message, createdAt: '5' },
      { ...message, text: 1 },
      { ...message, own: '' },
    ],
    coverage: [
      { latitude: 91, longitude: 0 },
      { latitude: 0, longitude: 0, hits: 2.5, extra: 9 },
    ],
  };
  const read = readBackup(JSON.stringify(file));
  // The first two messages are kept with a field replaced, the other three are skipped. Of the
  // threads only the second has both an id and a peer.
  expect(read.summary).toMatchObject({ exportedAt: null, settingKeys: 1, threads: 1, messages: 2, coverage: 1 });
  expect(read.file?.coverage).toMatchObject([{ hits: 2, extra: 2 }]);
  expect(read.file?.messages?.[0]?.cancelledAt).toBe(5);
  // The order is compared too, so moving a section in readDocument changes this list.
  expect(read.issues.map(({ path, message: text }) => `${path}: ${text}`)).toEqual([
    'exportedAt: Not a time a date can hold. Treated as missing.',
    'settingsUpdatedAt.map.last: Not a usable time. Treated as changed now.',
    'threads[0].peer: Missing or not a string. Entry skipped.',
    'threads[1].kind: Unknown thread kind "x". Treated as "direct".',
    'threads[1].archivedAt: Not a time a date can hold. Treated as missing.',
    'threads[2]: Expected an object. Skipped.',
    'messages[0].cancelledAt: Not a time a date can hold. Kept as stopped, at the time of the message.',
    'messages[1].direction: Expected "in" or "out", got "up". Treated as inbound.',
    'messages[2].createdAt: Missing or invalid timestamp. Skipped — a message with no time cannot be placed in the conversation.',
    'messages[3].text: Missing message text. Skipped.',
    'messages[4]: Missing peer or own callsign. Skipped.',
    'coverage[0]: Missing or out-of-range coordinates. Entry skipped.',
  ]);
});
