/*
 * Drives a `RadioFilesStore` through its public methods and reads the outcome from `shown`, from
 * the raw state or from the stored bytes. Each test takes a state file of its own, and a second
 * store on the same file stands for a restart. Bytes are written in the background, so the tests
 * use `vi.waitFor` until the list shows that the work behind it has ended.
 */
import { expect, test, vi } from 'vitest';
import { stateFile } from '../../../foundation/state/state-file';
import type { ChannelTransfer, TransferSnapshot } from './channel-transfer';
import { partialBytesKey, readRadioFileBytes, sentBytesKey } from './file-storage';
import type { RadioFiles } from './radio-files-runtime';
import type { SentRadioFile } from './radio-files-state';
import { RadioFilesStore } from './radio-files-store';

/**
 * A null outcome leaves the record open until `follow` shows it a transfer with the same id.
 */
const SENT: SentRadioFile = {
  id: 'out:1',
  name: 'a.txt',
  mimeType: 'text/plain',
  size: 1,
  to: 'Q2BBB',
  sentAt: 5,
  channelId: 'tnc',
  outcome: null,
};
const BYTES = Uint8Array.of(1, 2, 3);
/**
 * Without a `kind` it counts as incoming, so its bytes are taken from `data`.
 */
const PARTIAL: TransferSnapshot = {
  id: 'in:Q1AAA:7',
  from: 'Q1AAA',
  fileId: 7,
  data: BYTES,
  have: [{ offset: 0, length: 2 }],
  offeredAt: 1,
  acceptedAt: null,
};

/**
 * State carried over from another test would change the lists. Only the state file is separate:
 * the keys of bytes are made from ids alone.
 */
let files = 0;
const fileName = () => `files-${++files}.json`;

test('what is damaged in the list of files leaves the rest of it usable', () => {
  const file = fileName();
  const stored = { received: [{ id: 'a', from: 'Q1AAA' }, null, { name: 'nameless' }], sent: 5, photoSize: 'huge' };
  stateFile(file).write(JSON.stringify({ ...stored, partials: [{ id: 'out:3', kind: 'out' }], links: { tnc: 1200 } }));
  const store = new RadioFilesStore(file);
  // The null and the entry without an id are dropped, the one with an id is filled up with
  // defaults, and a `sent` that is no list becomes an empty one.
  expect(store.shown.get().saved).toMatchObject({
    received: [{ id: 'a', from: 'Q1AAA', name: '', size: 0 }],
    sent: [],
  });
  expect(store.radioFilesState().partials).toMatchObject([{ to: 'ALL', toSend: [], createdAt: 0, started: false }]);
  // 'huge' is no known size, so the default applies; a channel that was never measured gives null.
  expect([store.savedPhotoSize(), store.savedLinkBaud('tnc'), store.savedLinkBaud('usb')]).toEqual([
    'small',
    1200,
    null,
  ]);

  // JSON that is cut off can't be parsed at all, so nothing of the earlier list remains.
  stateFile(file).write('{"received":');
  expect(new RadioFilesStore(file).shown.get().saved.received).toEqual([]);
});

test('a station is always accepted under the one callsign that was chosen', () => {
  const store = new RadioFilesStore(fileName());
  store.setAlwaysAccept('q1aaa-9', true);
  store.setAlwaysAccept('Q1AAA-9', true);
  expect(store.shown.get().saved.alwaysAccept).toEqual(['Q1AAA-9']);
  // Case is ignored but the suffix counts: Q1AAA is another station than Q1AAA-9.
  expect(['q1aaa-9', 'Q1AAA'].map((callsign) => store.isAlwaysAccepted(callsign))).toEqual([true, false]);
  store.setAlwaysAccept('Q1AAA-9', false);
  expect(store.isAlwaysAccepted('Q1AAA-9')).toBe(false);
});

test('an unfinished transfer is there after a restart, unless it has ended meanwhile or lost its bytes', async () => {
  const file = fileName();
  const store = new RadioFilesStore(file);
  store.keepPartial('tnc', PARTIAL);
  store.keepPartial('tnc', { ...PARTIAL, id: 'in:Q1AAA:8' });
  store.dropPartial('in:Q1AAA:8');
  // Neither write has run yet, and a record is listed only after its bytes, so the list is still
  // empty here.
  expect(await store.loadKeptPartials()).toEqual([]);
  await vi.waitFor(() => expect(store.radioFilesState().partials).toHaveLength(1));
  expect(await new RadioFilesStore(file).loadKeptPartials()).toEqual([{ channelId: 'tnc', snapshot: PARTIAL }]);
  expect(await readRadioFileBytes(partialBytesKey('in:Q1AAA:8'))).toBeNull();

  // The record gets an id under which no bytes were stored, as if they had been lost.
  store.updateRadioFilesState((state) => ({ ...state, partials: [{ ...state.partials[0]!, id: 'in:Q1AAA:9' }] }));
  expect(await new RadioFilesStore(file).loadKeptPartials()).toEqual([]);
});

test('a sent file follows its transfer, and the fifty newest are kept', async () => {
  const store = new RadioFilesStore(fileName());
  const transfer = { direction: 'out', id: 'out:1', state: 'no-answer', accepted: [], completed: [] };
  const runtime = { channels: () => [], linkFor: () => ({ bps: 1200, measured: false }) };
  const follow = (changed: object) => {
    const rows = [{ transfer: { ...transfer, ...changed }, channelId: 'tnc' }] as unknown as readonly ChannelTransfer[];
    store.setRadioFilesRuntime({ ...runtime, transfers: () => rows } as unknown as RadioFiles);
    return store.shown.get().saved.sent[0];
  };
  follow({});
  store.addSentRadioFile(SENT, BYTES);
  // It had ended before its bytes were stored.
  await vi.waitFor(() => expect(store.shown.get().saved.sent).toMatchObject([{ outcome: 'no-answer' }]));
  // An outcome is not final: when the transfer goes on, it returns to null.
  expect(follow({ state: 'sending', accepted: ['Q2BBB'] })).toMatchObject({ outcome: null, accepted: ['Q2BBB'] });
  expect(follow({ state: 'done', completed: ['Q2BBB'] })).toMatchObject({ outcome: 'done', confirmed: ['Q2BBB'] });

  // With out:1 these make 51, one more than is kept, so the oldest loses both its record and its
  // bytes.
  for (let id = 2; id <= 51; id++) store.addSentRadioFile({ ...SENT, id: `out:${id}` }, BYTES);
  await vi.waitFor(() => expect(store.shown.get().saved.sent[0]?.id).toBe('out:51'));
  expect(store.shown.get().saved.sent.map(({ id }) => id)).not.toContain('out:1');
  expect(store.shown.get().saved.sent).toHaveLength(50);
  expect(await readRadioFileBytes(sentBytesKey('out:1'))).toBeNull();
  expect(await readRadioFileBytes(sentBytesKey('out:2'))).toEqual(BYTES);
});
