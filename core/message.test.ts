/*
 * Pins how message payloads are read, written and cut into parts, and how telemetry definitions
 * are read and applied. Payload strings hold one character per byte, so "ü" is \xc3\xbc on the
 * wire and a single character once read. Reading returns errors beside the message, so a case can
 * expect both a text and a complaint about it. Splitting returns readable text but measures it in
 * UTF-8 bytes.
 */
import { describe, expect, test } from 'vitest';
import {
  encodeAck,
  encodeBulletin,
  encodeMessage,
  encodeRej,
  nextMessageId,
  parseMessage,
  splitMessageInfo,
  splitMessageText,
} from './message';
import { applyEquation, IDENTITY_EQUATION, parseTelemetryDefinition } from './telemetry';
import { utf8Length } from './wire-text';

describe('reading', () => {
  const to = 'N0CALL-9';
  test.each([
    ['Hello{12', { kind: 'message', text: 'Hello', messageId: '12' }],
    ['a{b{AB}CD\r\n', { kind: 'message', text: 'a{b', messageId: 'AB', replyAck: 'CD', supportsReplyAck: true }],
    ['Hello{AB}', { kind: 'message', text: 'Hello', messageId: 'AB', supportsReplyAck: true }],
    ['Gr\xc3\xbc\xc3\x9fe', { kind: 'message', text: 'Grüße' }],
    ['?APRSP', { kind: 'query', text: '?APRSP' }],
    ['ack12', { kind: 'ack', text: '', messageId: '12' }],
    ['rej12}AB', { kind: 'rej', text: '', messageId: '12', supportsReplyAck: true }],
    ['ack12 ', { kind: 'message', text: 'ack12 ' }],
    ['ack123456', { kind: 'message', text: 'ack123456' }],
  ])('the text "%s"', (text, message) => {
    // The lower-case name and one blank fill nine characters, which puts the second colon at index
    // 10. The last "{" opens the id, so "a{b" stays text. An answer must match the whole body: the
    // blank in "ack12 " and the sixth character in "ack123456" make them ordinary messages.
    expect(parseMessage(`:n0call-9 :${text}`)).toEqual({ message: { addressee: to, ...message }, errors: [] });
  });

  test.each([
    ['BLN3WX', { kind: 'bulletin', bulletinId: 3, bulletinGroup: 'WX' }],
    ['BLNQ', { kind: 'announcement' }],
    ['BLN', { kind: 'message' }],
    ['BLN#', { kind: 'message' }],
  ])('a message to %s', (addressee, facts) => {
    // Padding keeps the colon at index 10. "BLN" needs a digit or a capital letter behind it, or
    // it is read as somebody's name.
    const { message } = parseMessage(`:${addressee.padEnd(9)}:Net tonight{1`);
    expect(message).toEqual({ addressee, text: 'Net tonight', messageId: '1', ...facts });
  });

  test.each([
    [':N0CALL  :x', 'x', ['addressee field is 8 chars, expected 9']],
    [':N0CALL   :x{', 'x', ['empty message id after "{"']],
    [':N0CALL   :x{ABCDEFG', 'x', ['message id "ABCDEFG" exceeds 5 chars; truncating']],
    [`:N0CALL   :${'x'.repeat(68)}`, 'x'.repeat(68), ['message text is 68 bytes, exceeds 67']],
    [':N0CALL', undefined, ['missing addressee terminator ":"']],
    [':   :x', undefined, ['addressee field is 3 chars, expected 9', 'empty addressee']],
    ['N0CALL', undefined, ['not a message payload']],
  ])('what is wrong with "%s"', (payload, text, errors) => {
    const { message, errors: problems } = parseMessage(payload);
    // A fault in the text or id is reported but the text is kept, even at 68 bytes. Without a
    // closing colon or a name the message is null, hence undefined here.
    expect(message?.text).toBe(text);
    expect(problems).toEqual(errors);
  });
});

describe('writing', () => {
  test('every message has the form that others read', () => {
    const message = { addressee: 'n0call', text: 'hi{x|y~\r\n\x07ü' };
    // The line break turns into one blank, while "{", "|", "~" and \x07 drop out.
    expect(encodeMessage(message)).toBe(':N0CALL   :hixy \xc3\xbc');
    expect(encodeMessage({ ...message, text: 'hi', messageId: '7' })).toBe(':N0CALL   :hi{7');
    expect(encodeMessage({ ...message, text: 'hi', messageId: '1234567', replyAckCapable: true })).toBe(
      ':N0CALL   :hi{12345}',
    );
    expect(encodeAck('N0CALL', '7', true)).toBe(':N0CALL   :ack7}');
    expect(encodeRej('N0CALL', '7')).toBe(':N0CALL   :rej7');
    // 12.7 is cut to 12 and then held to 9; the group loses its last letter because the addressee
    // has nine places.
    expect(encodeBulletin(12.7, 'Net', 'wxclub')).toBe(':BLN9WXCLU:Net');
  });

  test('the longest text is counted in bytes and held to 67 to 200', () => {
    // The 11 taken off are two colons and the nine-character addressee.
    const textLength = (maxText?: number) =>
      encodeMessage({ addressee: 'A', text: 'ü'.repeat(150), maxText }).length - 11;
    // "ü" takes two bytes and is not cut in half, so a limit of 67 gives 66.
    expect([undefined, Number.NaN, 10, 100.9, 500].map(textLength)).toEqual([66, 66, 66, 100, 200]);
  });

  test('ids count through two characters', () => {
    // 1296 is 36 * 36, where counting starts again; -1 wraps back to 1295, "ZZ".
    expect([0, 35, 1295, 1296, -1].map(nextMessageId)).toEqual(['00', '0Z', 'ZZ', '00', 'ZZ']);
  });
});

describe('splitting', () => {
  const words = 'one two three four five six seven eight nine ten '.repeat(3);

  test('a long text is cut at blanks into numbered parts', () => {
    const parts = splitMessageText(words);
    expect(parts.map((part) => part.slice(-6))).toEqual([' (1/3)', ' (2/3)', ' (3/3)']);
    expect(Math.max(...parts.map(utf8Length))).toBeLessThanOrEqual(67);
    expect(parts.map((part) => part.slice(0, -6)).join(' ')).toBe(words.trim());
    const last = utf8Length(parts[2]!) - 6;
    // Each part may hold 59 bytes, as 8 of the 67 are kept for a counter as long as " (99/99)".
    // The free bytes leave out the counter itself.
    expect(splitMessageInfo(words)).toEqual({ count: 3, freeBytes: 59 - last });
  });

  test('a word that ends exactly at the limit still goes to the next part', () => {
    // 30 + 1 + 36 fills 67 bytes, but the last blank inside those bytes stands before the "b"
    // word, so the cut falls there.
    const text = `${'a'.repeat(30)} ${'b'.repeat(36)} ${'c'.repeat(9)}`;
    expect(splitMessageText(text, { counters: false })).toEqual(['a'.repeat(30), `${'b'.repeat(36)} ${'c'.repeat(9)}`]);
  });

  test('a word without end is cut between characters', () => {
    // "€" takes three bytes: 22 of them make 66, and a 23rd would pass 67.
    expect(splitMessageText('€'.repeat(30), { counters: false })).toEqual(['€'.repeat(22), '€'.repeat(8)]);
  });

  test('every part has the same opening, which costs it room', () => {
    const parts = splitMessageText(words, { opening: '@5551234567 ' });
    expect(parts.map((part) => part.slice(0, 12))).toEqual(parts.map(() => '@5551234567 '));
    expect(Math.max(...parts.map(utf8Length))).toBeLessThanOrEqual(67);
    expect(parts.map((part) => part.slice(12, -6)).join(' ')).toBe(words.trim());
    // The opening uses up the whole limit, yet each part still gets 4 bytes, enough for "😀".
    // Without that minimum the rest would never get shorter and the loop would not end.
    expect(splitMessageText('😀 b', { opening: 'a'.repeat(67), counters: false })).toHaveLength(2);
  });

  test('short and empty texts', () => {
    expect(splitMessageText(` ${'a'.repeat(67)} `)).toEqual(['a'.repeat(67)]);
    expect(splitMessageText(' \r\n')).toEqual([]);
    expect(splitMessageInfo('', { maxText: 100 })).toEqual({ count: 0, freeBytes: 100 });
    // A text that fits in one part gets no counter, so it is measured against the full limit: 67 -
    // 2 = 65.
    expect(splitMessageInfo('ü')).toEqual({ count: 1, freeBytes: 65 });
  });
});

describe('what telemetry means', () => {
  test('names, equations and bits', () => {
    expect(parseTelemetryDefinition(' parm.Volt, Temp ,')).toEqual({
      kind: 'PARM',
      names: ['Volt', 'Temp', ...Array(11).fill(null)],
    });
    // The second triple holds "x" and the third lacks a number, so both become the identity, as do
    // the two that are absent.
    expect(parseTelemetryDefinition('EQNS.0,5.2e-1,0,x,2,0,1,2')).toEqual({
      kind: 'EQNS',
      equations: [{ a: 0, b: 0.52, c: 0 }, ...Array(4).fill(IDENTITY_EQUATION)],
    });
    expect(parseTelemetryDefinition('BITS.101, Hill, top ')).toEqual({
      kind: 'BITS',
      bitSense: [true, false, true, false, false, false, false, false],
      projectTitle: 'Hill, top',
    });
    expect(parseTelemetryDefinition('PARMESAN')).toBeNull();
  });

  test('a definition comes with its message', () => {
    const { message, definition } = parseMessage(':N0CALL   :UNIT.V');
    expect(message?.kind).toBe('telemetry');
    expect(definition?.kind).toBe('UNIT');
  });

  test('an equation gives a value or nothing', () => {
    expect(applyEquation(10, { a: 1, b: 2, c: 3 })).toBe(123);
    expect(applyEquation(10)).toBe(10);
    // NaN times 0 is still NaN, so the constant 3 must not come out as a value.
    expect(applyEquation(Number.NaN, { a: 0, b: 0, c: 3 })).toBeNull();
    // Squaring 1e200 overflows to infinity, which counts as no value.
    expect(applyEquation(1e200, { a: 1, b: 0, c: 0 })).toBeNull();
  });
});
