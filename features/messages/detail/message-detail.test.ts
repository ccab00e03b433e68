/*
 * Checks the timelines and the raw packet line as a reader would see them, in English. Small
 * helpers build messages and copies from defaults, and road() flattens the rows to "title: detail"
 * strings, so a test compares wording and order at once. All times are milliseconds counted from
 * 0, with "now" at 60 seconds unless a test says otherwise.
 */
import { expect, test } from 'vitest';
import { type MessageParams, translate } from '../../../foundation/locale/language';
import type { MessageKey } from '../../../i18n/catalog';
import type { Message, StoredPacket } from '../../../storage';
import { storedMessage } from '../../../test/stored-message';
import { messageRawLine } from './message-raw-line';
import { inboundTimeline, type OutboundFacts, outboundTimeline } from './message-timeline';

/**
 * A translator is both a function and an object with a language, hence the property added to the
 * function.
 */
const english = Object.assign((key: MessageKey, params?: MessageParams) => translate('en', key, params), {
  language: 'en' as const,
});

const SECOND = 1000;
/**
 * By default a numbered message that went out at time 0 and still waits. The changes are spread
 * last and so win.
 */
const sent = (changes: Partial<Message>) =>
  storedMessage({ direction: 'out', state: 'transmitted', wireId: '1Z', createdAt: 0, transmittedAt: 0, ...changes });
/**
 * The cast allows a packet with just the fields given here, so code under test that reads another
 * field gets undefined.
 */
const copy = (receivedAt: number, changes: Partial<StoredPacket> = {}) =>
  ({ receivedAt, isLocalRF: true, onInternet: false, path: '', ...changes }) as StoredPacket;

function road(message: Message, facts: Partial<OutboundFacts> = {}): readonly string[] {
  const rows = outboundTimeline(
    {
      message,
      copies: [],
      delivery: null,
      watch: null,
      relay: null,
      now: 60 * SECOND,
      // A fixed word keeps the expected texts independent of time zone and clock format.
      clockSeconds: () => 'then',
      ...facts,
    },
    english,
  );
  return rows.map(({ title, detail }) => `${title}: ${detail}`);
}

test('copies are counted from those that the log no longer holds, and stand among the repeats by their time', () => {
  // Three attempts with two logged copies leave one lost, so the copies are numbered 2 and 3. The
  // repeat at 10 s falls between the copies at 9 s and 30 s, and the next try at 125 s is 65 s
  // away: 1:05.
  const delivery = { attempts: 3, maxAttempts: 4, lastSentAt: 30 * SECOND, nextRetryAt: 125 * SECOND };
  const message = sent({ attempts: 3, digipeatedAt: 10 * SECOND, digipeatedVia: 'rf', sentBy: null });
  const copies = [copy(9 * SECOND), copy(30 * SECOND, { isLocalRF: false, onInternet: true })];
  expect(road(message, { delivery, copies })).toEqual([
    'Queued: waiting for the channel',
    'Sent: 1 more copy went out, but the packet log no longer holds it.',
    'Sent · attempt 2: via radio',
    expect.stringMatching(/^Digipeated: .*off the air/),
    'Sent · attempt 3: via APRS-IS',
    'Waiting: for N1PEER to acknowledge · attempt 3 of 4 · last try then · next try in 1:05',
  ]);
});

// Only the last row is compared. In "the last try is out", attempt 4 of 4 ends at 90 s, 30 s from
// now. "Given up" has 0 attempts counted, yet reads "1 time", as the count never falls below one.
test.each<[string, Partial<Message>, Partial<OutboundFacts>, RegExp]>([
  ['the tracker has let go', {}, {}, /^Waiting: .* attempt 1 of 6 · last try then$/],
  [
    'the last try is out',
    {},
    { delivery: { attempts: 4, maxAttempts: 4, lastSentAt: 0, nextRetryAt: 90 * SECOND } },
    /no more tries, gives up in 0:30$/,
  ],
  ['stopped', { cancelledAt: 5 }, {}, /^Not retrying: stopped\. If N1PEER/],
  ['no number', { wireId: null }, {}, /^No acknowledgement asked for/],
  ['no number and not out yet', { wireId: null, state: 'queued', transmittedAt: null }, {}, /^Queued/],
  ['no number and repeated', { wireId: null, digipeatedAt: 5 }, {}, /^Digipeated/],
  [
    'left to another device',
    { wireId: null },
    { relay: { label: 'Waiting for Truck', line: null } },
    /^Waiting for Truck/,
  ],
  ['to everybody', { wireId: null, kind: 'bulletin' }, {}, /^Broadcast/],
  ['acknowledged', { state: 'acked', resolvedAt: 5, resolvedVia: 'is' }, {}, /^Delivered: .*over the internet/],
  ['given up', { state: 'failed', resolvedAt: 5, attempts: 0 }, {}, /sent 1 time\.$/],
  ['from a backup', { state: 'failed', failureReason: 'restored' }, {}, /Retransmit to try again/],
])('the last line says how it stands: %s', (_, changes, facts, last) => {
  expect(road(sent(changes), facts).at(-1)).toMatch(last);
});

test('a message that came in tells who repeated it, and the internet is no digipeater', () => {
  const came = (path: string) =>
    inboundTimeline(storedMessage({ wireId: null }), copy(0, { path }), english).map(({ detail }) => detail);
  // Row 0 is the reception and row 1 the repeat. The used WIDE1 alias isn't named as a station,
  // and WIDE2-1 carries no mark of use.
  expect(came('DB0AA*,WIDE1*,DB0BB*,WIDE2-1')[1]).toBe('repeated by DB0AA, DB0BB on the way here.');
  expect(came('TCPIP*')).toHaveLength(2);
});

test('a message whose packet is gone is written out as it would be sent now', () => {
  const today = { tocall: 'APZTST', path: ['WIDE1-1', 'WIDE2-1'] };
  const line = (changes: Partial<Message>) => messageRawLine(sent({ text: 'hi', ...changes }), null, today);
  // The addressee is filled up to nine characters, so WXBOT gets four spaces and SMS below gets
  // six.
  expect(line({ peer: 'WXBOT' })).toBe('Q0OWN>APZTST,WIDE1-1,WIDE2-1::WXBOT    :hi{1Z');
  expect(line({ peer: 'SMS', threadId: 'sms:bobby', wireId: null })).toMatch(/::SMS {6}:@bobby hi$/);
  expect(messageRawLine(storedMessage(), null, today)).toBeNull();
  // The raw text holds one character for each byte, so an umlaut takes two until it is decoded.
  expect(messageRawLine(storedMessage(), { raw: 'A>B:Gr\xc3\xbc\xc3\x9fe' }, today)).toBe('A>B:Grüße');
});
