/*
 * Runs seeded random text, damaged traffic, broken KISS frames and ill-formed device databases
 * through the parsers, where an exception or an impossible coordinate fails the test. The tests
 * draw from one generator, so an extra draw anywhere shifts the input of whatever runs after it.
 */
import { expect, test } from 'vitest';
import { seededRandom, trafficLines } from '../test/traffic';
import {
  ax25ToFrame,
  ax25ToLinkFrame,
  frameToAx25,
  KissDeframer,
  kissEncode,
  lookupMicEDevice,
  lookupTocall,
  PACKET_TYPES,
  parseDeviceIdDatabase,
  parsePacket,
  parseTnc2,
  pathHops,
  viaIss,
} from '.';

const random = seededRandom(11);
const below = (limit: number) => Math.floor(random() * limit);
const IDENTIFIERS = "!=/@:>$;)_T<?{}`'\x1c\x1d";
/** What formats hang on, so that random text gets past the first check more often. */
const TELLING = '0123456789.,:>*-_/\\!{}&NSEWzh|ABCqPZ \r\n\x00\xa0\xc3\xff';

function randomText(length: number): string {
  let text = '';
  for (let i = 0; i < length; i++)
    text += random() < 0.7 ? TELLING[below(TELLING.length)] : String.fromCharCode(below(256));
  return text;
}

/**
 * Swaps up to three characters at a random spot for up to three random ones. In the middle of a
 * line, two inserted and three cut leave it one shorter.
 */
function damaged(text: string): string {
  const at = below(text.length);
  return text.slice(0, at) + randomText(below(4)) + text.slice(at + below(4));
}

function readLine(line: string): void {
  const result = parseTnc2(line);
  if (!result.ok) return;
  // About half the clocks are spread up to 1e17, far past the 8.64e15 milliseconds a Date can
  // hold, so that time stamps are also read against an invalid date.
  const packet = parsePacket(result.value.frame, below(2) ? Date.now() : random() * 1e17);
  expect(PACKET_TYPES).toContain(packet.type);
  if (packet.type === 'unknown') expect(packet.errors).not.toEqual([]);
  const { latitude = 0, longitude = 0 } = packet.position ?? {};
  // A packet without a position counts as 0, 0 and passes. NaN fails, because no comparison with
  // it is true.
  expect(Math.abs(latitude) <= 90.001 && Math.abs(longitude) <= 180.001).toBe(true);
}

test('whatever text arrives, the readers answer', () => {
  for (const line of trafficLines(13, 5000)) {
    readLine(damaged(damaged(line)));
    // The header is well formed, so the random payload gets as far as the format readers.
    readLine(
      `N0CALL>${randomText(6).replace(/[^0-9A-Z]/g, 'P')}:${IDENTIFIERS[below(IDENTIFIERS.length)]}${randomText(below(80))}`,
    );
    readLine(randomText(below(40)));
    viaIss(randomText(20));
    pathHops(randomText(20));
  }
});

test('whatever bytes arrive, the readers answer', () => {
  const deframer = new KissDeframer();
  for (const line of trafficLines(17, 5000)) {
    const parsed = parseTnc2(line);
    const sound = parsed.ok ? kissEncode(frameToAx25({ ...parsed.value.frame, path: [] })) : new Uint8Array(20);
    for (let i = below(3); i > 0; i--) sound[below(sound.length)] = below(256);
    for (const { data } of deframer.push(sound.subarray(below(3)))) {
      const frame = ax25ToFrame(data);
      if (frame.ok) parsePacket(frame.value);
      else expect(ax25ToLinkFrame(data).ok || frame.error.length > 0).toBe(true);
    }
  }
});

test('whatever a device database holds, it is read or refused', () => {
  const odd = [null, 5, 'x', [], [1], {}, { class: 7, vendor: ' ', prefix: 'a', suffix: 'b' }];
  const pick = () => odd[below(odd.length)];
  for (let i = 0; i < 500; i++) {
    const json = {
      tocalls: { 'AP*': pick(), AP1: pick() },
      mice: { '|3': pick() },
      micelegacy: pick(),
      classes: pick(),
      meta: pick(),
    };
    // About one time in ten the whole database is an odd value, not just its parts.
    const database = parseDeviceIdDatabase(random() < 0.9 ? json : pick());
    if (!database) continue;
    lookupTocall(database, randomText(5));
    lookupMicEDevice(database, randomText(5));
  }
});
