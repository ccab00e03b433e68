/*
 * Checks the packet composer's logic without any screen. Forms are built into payloads and
 * payloads read back into forms, then whole packets are composed with their source and path, and
 * last the stored packets are normalized, numbered and picked for repeating. A fixed time is
 * handed in wherever a payload carries one, so the expected text is exact.
 */
import { describe, expect, test } from 'vitest';
import { t } from '../../foundation/locale/language';
import { defaultChannel } from '../../links/channels/channel';
import { buildPayload } from './build-payload';
import { type ComposeContext, composePacket, fieldsFromLine, issueText, parsePathText } from './compose-packet';
import { EMPTY_FORM, normalizePayloadForm, type PayloadForm } from './payload-form';
import { formForPayload, formFromPayload } from './read-payload';
import { asRepeatMinutes, dueRepeats, newSavedPacketId, normalizeSavedPackets, payloadToSend } from './saved-packet';

/**
 * Months count from zero, so this is 9 June, 12:34 UTC. Payloads show it as 091234z: day 09, hour
 * 12, minute 34.
 */
const now = Date.UTC(2026, 5, 9, 12, 34);

describe('a form becomes a payload', () => {
  // Degrees become degrees and minutes: 0.05833 × 60 is 3.50, giving 4903.50N, and 0.02917 × 60 is
  // 1.75, giving 07201.75W.
  const at = { latitude: '49.05833', longitude: '-72.02917' };
  // Puts the payload first and the problem codes after it, so that one comparison covers both. A
  // payload is built even when there are problems.
  const built = (fields: Partial<PayloadForm>) => {
    const { payload, problems } = buildPayload({ ...EMPTY_FORM, ...fields }, { now });
    return [payload, ...problems.map((problem) => problem.code)];
  };

  // Object names fill nine places: TEN LETTER is cut and reported, while trailing spaces are no
  // problem. Temperature -2.5 becomes t-02, rain .25 becomes r025 in hundredths, humidity 100
  // becomes h00 and pressure 1013.2 becomes b10132 in tenths. A value that is no number leaves
  // dots in its place. Message text is measured in bytes: 34 times é is 68 bytes, one over the 67
  // allowed. Empty names at the end of a definition are dropped.
  test.each<[Partial<PayloadForm>, string[]]>([
    [{ ...at, type: 'position', comment: 'Test' }, ['=4903.50N/07201.75W-Test']],
    [{ type: 'position', latitude: '91', longitude: '7,5' }, ['=DDMM.mmN/DDDMM.mmW-', 'latitude', 'longitude']],
    [{ ...at, type: 'object', name: 'TEN LETTER' }, [';TEN LETTE*091234z4903.50N/07201.75W-', 'objectName']],
    [{ ...at, type: 'object', name: 'TEN LETT  ' }, [';TEN LETT *091234z4903.50N/07201.75W-']],
    [{ ...at, type: 'item', name: 'A!B', live: false }, [')A!B_4903.50N/07201.75W-', 'itemName']],
    [{ ...at, type: 'weather' }, ['@091234z4903.50N/07201.75W_.../...g...t...']],
    [
      {
        ...at,
        type: 'weather',
        temperature: '-2.5',
        rain1h: '.25',
        humidity: '100',
        pressure: '1013.2',
        windGust: 'x',
      },
      ['@091234z4903.50N/07201.75W_.../...g...t-02r025h00b10132', 'number'],
    ],
    [
      { type: 'message', to: 'n0call', text: 'é'.repeat(34), messageId: '7' },
      [`:N0CALL   :${'é'.repeat(34)}{7`, 'messageText'],
    ],
    [{ type: 'telemetry', sequence: '7', analog: ['1', '2', 'a', '4', '5'] }, ['T#007,1,2,a,4,5,00000000', 'number']],
    [
      { type: 'definitions', definitionsFor: 'N0CALL', names: ['Volts', 'Temp', ...Array(11).fill('')] },
      [':N0CALL   :PARM.Volts,Temp'],
    ],
  ])('%j', (fields, expected) => expect(built(fields)).toEqual(expected));
});

// Reading and writing have to agree to the character, down to the spaces in a name, the order of
// weather fields and the text after telemetry bits.
test.each([
  '!4903.50N/07201.75W-Test',
  ';LEADER   _091234z4903.50N/07201.75W>088/036',
  ')AID #2!4903.50N/07201.75WA',
  '@091234z4903.50S/07201.75E_220/004g005t-07r000p010P001h00b09900 home',
  ':N0CALL-12:Meet at 8 {b}{12',
  ':N0CALL   :EQNS.0,5.2,0,0,.53,-32',
  ':N0CALL   :BITS.10110000,Balloon, red',
  'T#005,199,000,255,073,123,01101001 up',
  '?WX?',
  '>On the hill',
])('"%s" reads into a form that writes it again', (payload) => {
  const form = formFromPayload(payload);
  // Free text would come back unchanged without being understood, so the form has to be of a real
  // kind for the next check to mean anything.
  expect(form?.type).not.toBe('custom');
  expect(buildPayload(form!, { now, timestamp: '091234z' })).toEqual({ payload, problems: [] });
});

test('what no form writes exactly stays free text', () => {
  // A position in compressed form, which the position form can't write back character for
  // character.
  const compressed = '=/5L!!<*e7>7P[';
  expect(formForPayload(compressed)).toEqual({ ...EMPTY_FORM, payload: compressed });
  // Stored forms may be partial. Missing analog values are filled up with 0, and a kind that isn't
  // known falls back to the one in the empty form.
  expect(normalizePayloadForm({ type: 'telemetry', analog: ['7'], kind: 'X' })).toEqual({
    ...EMPTY_FORM,
    type: 'telemetry',
    analog: ['7', '0', '0', '0', '0'],
  });
});

describe('a packet written by hand', () => {
  const context: ComposeContext = { stationCallsign: 'N0CALL-1', tocall: 'APZ001', now };
  const composed = (source: string, path: string, payload: string) =>
    composePacket({ source, path: parsePathText(path), payload }, context);

  test('goes out as the station, with every hop that a radio can send', () => {
    const { frame, hops, issues } = composed('', 'wide1-1, WIDE2-2', '>Grüße');
    // An empty source means the station's own callsign, and the path is put in capitals. The raw
    // frame has one character per UTF-8 byte, so ü (C3 BC) shows as Ã¼. WIDE1-1 and WIDE2-2 add up
    // to 1 + 2 = 3 hops, which is reported but doesn't stop the frame.
    expect([frame?.raw, hops, issues]).toEqual([
      'N0CALL-1>APZ001,WIDE1-1,WIDE2-2:>GrÃ¼Ã\u009fe',
      3,
      [{ code: 'wide-path', hops: 3 }],
    ]);
  });

  test('of a station that no radio can send stays here, but shows how it would look', () => {
    // AB is no SSID that a radio frame can hold, so there is no frame, only the line of text.
    const { frame, line } = composePacket(
      { source: '', path: [], payload: '>x' },
      { ...context, stationCallsign: 'N0CALL-AB' },
    );
    expect([frame, line]).toEqual([null, 'N0CALL-AB>APZ001:>x']);
  });

  test.each([
    ['N0CALL-16', '', '>x', 'N0CALL-16 is not a callsign a packet can be sent as.'],
    ['N1CALL', '', '>x', 'N1CALL is not N0CALL or one of its SSIDs.'],
    ['', 'TCPIP*', '>x', 'TCPIP* is APRS-IS routing, which the servers add. Leave it out.'],
    ['', 'WIDE2-1*', '>x', 'WIDE2-1* is marked as used (*). Send the path unused: the digipeaters mark it.'],
    ['', 'A,B,C,D,E,F,G,H,I', '>x', 'A path can name at most 8 digipeaters.'],
    ['', '', `>${'x'.repeat(256)}`, 'The payload is 257 bytes. A packet carries at most 256.'],
    ['', '', '>x\n', 'The payload has a line break or another control character. A packet is one line.'],
    ['', '', ':N1CALL   :Hello{1', 'Sent once, with no retries. It does not appear in Messages.'],
  ])('from "%s" via "%s", "%s": %s', (source, path, payload, told) => {
    // A packet may have several issues at once, so the expected text only has to be among them.
    // The payload of 257 bytes is the leading > and 256 letters.
    const texts = composed(source, path, payload).issues.map((issue) => issueText(issue, t));
    expect(texts).toContain(told);
  });

  test('opens again from the log when this station sent it', () => {
    const fallback = ['WIDE1-1'];
    // A path made for radio is taken over from the line. One with TCPIP* and a q construct tells
    // how the packet travelled through APRS-IS, so the fallback path is used instead. Any SSID of
    // the station counts as its own, while another callsign gives null.
    expect(fieldsFromLine('N0CALL-7>APZ001,WIDE2-1:>x\r\n', 'N0CALL', fallback)?.path).toEqual(['WIDE2-1']);
    expect(fieldsFromLine('N0CALL-7>APZ001,TCPIP*,qAC,T2X:>x', 'N0CALL', fallback)).toEqual({
      source: 'N0CALL-7',
      path: fallback,
      payload: '>x',
    });
    expect(fieldsFromLine('N1CALL>APZ001:>x', 'N0CALL', fallback)).toBeNull();
  });
});

test('saved packets: valid ones stay, repeats fall due, forms carry the time of sending', () => {
  const stored = [
    { id: 'packet-1', payload: '>x', repeat: true, repeatMinutes: 12.5, sendVia: ['a', 'gone', 'a'] },
    { id: 'packet-1', payload: '>again' },
    { id: 'packet-3', payload: '', form: { type: 'object', name: 'NET', latitude: '1', longitude: '2' } },
    { id: 'packet-4' },
  ];
  // The second packet-1 is dropped for its duplicate id and packet-4 for having no payload. An
  // empty payload is allowed, so packet-3 stays.
  const [first, object, ...rest] = normalizeSavedPackets(stored, [defaultChannel('usb', { id: 'a' })]);
  // 12.5 minutes turn into 10. The channel list drops the unknown id and the duplicate.
  expect([first?.repeatMinutes, first?.sendVia, rest]).toEqual([10, ['a'], []]);
  // With no channels to compare against, unknown ids are kept and only the duplicate goes.
  expect(normalizeSavedPackets(stored, [])[0]?.sendVia).toEqual(['a', 'gone']);
  // The new id is packet-4, not the unused packet-2. Minutes move to an interval on offer: 45 to
  // 30 and 100 to 120.
  expect([newSavedPacketId([first!, object!]), asRepeatMinutes(45), asRepeatMinutes(100)]).toEqual([
    'packet-4',
    30,
    120,
  ]);
  // The stored payload is empty, so this text is built from the form with the time of sending. A
  // form with a problem, here a missing name, yields null.
  expect(payloadToSend(object!, now)).toContain('091234z');
  expect(payloadToSend({ ...object!, form: { ...object!.form!, name: '' } }, now)).toBeNull();
  // The time is 600,000 ms, exactly the 10 minutes of the first packet. Last sent at 0 it is due,
  // at 1 it is a millisecond short, and never sent it is due at once. The object doesn't repeat,
  // so it isn't listed.
  const due = (lastAt: [string, number][]) => dueRepeats([first!, object!], new Map(lastAt), 600_000);
  expect([due([]), due([['packet-1', 0]]), due([['packet-1', 1]])]).toEqual([[first], [first], []]);
});
