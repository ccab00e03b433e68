/*
 * Translates between the raw bytes of AX.25 frames and the frame objects of the program, in both
 * directions. Reading goes through readHeader, which gets the addresses from readAddressField and
 * takes the control byte right behind them; ax25ToFrame then goes on only with a UI control byte
 * and ax25ToLinkFrame only with a different one. Writing starts at frameToAx25, which checks the
 * path length and each callsign before writeAddressField packs them into bits. Bytes that can't be
 * read come back as a failure value, whereas a frame that can't be written throws.
 */
import { type Callsign, formatCallsign, isAx25Address } from './callsign';
import type { Frame, ParseFailure, ParseResult } from './frame';
import { formatTnc2 } from './tnc2';
import { bytesToLatin1, latin1ToBytes } from './wire-text';

/** The most repeaters that an AX.25 frame carries. */
export const MAX_DIGIPEATERS = 8;

/** An AX.25 frame of connected mode. */
export interface RawLinkFrame {
  readonly destination: Callsign;
  readonly source: Callsign;
  readonly path: readonly Callsign[];
  readonly type: LinkFrameType;
  /** The whole frame as received. */
  readonly bytes: Uint8Array;
}

export type LinkFrameType = 'I' | SupervisoryType | UnnumberedType | 'unknown';
type SupervisoryType = 'RR' | 'RNR' | 'REJ' | 'SREJ';
type UnnumberedType = 'SABME' | 'SABM' | 'DISC' | 'DM' | 'UA' | 'FRMR' | 'UI' | 'XID' | 'TEST';

/** One address in the header of a frame. */
interface Ax25Address {
  readonly callsign: Callsign;
  /** Command or response on the destination and the source, has-been-repeated on a repeater. */
  readonly flag: boolean;
}

interface AddressField {
  /** At least one. */
  readonly addresses: readonly Ax25Address[];
  /** Where the control byte stands. */
  readonly end: number;
}

const ADDRESS_SIZE = 7;
const CALL_SIZE = 6;
/**
 * Two addresses and a control byte, 2 * 7 + 1 = 15 bytes. The PID isn't counted, because frames of
 * connected mode may lack one.
 */
const SHORTEST_FRAME = 2 * ADDRESS_SIZE + 1;
/** Some software sends more repeaters than it may; so many addresses are still read. */
const MOST_ADDRESSES_READ = 11;

const UI_CONTROL = 0x03;
const NO_LAYER_3 = 0xf0;
const POLL_FINAL = 0x10;

const FLAG_BIT = 0x80;
const RESERVED_BITS = 0x60;
const EXTENSION_BIT = 0x01;

/**
 * The position is the value of bits 2 and 3 of the control byte, so the order must stay: 0x09
 * gives (0x09 >> 2) & 3 = 2, which is REJ.
 */
const SUPERVISORY_TYPES: readonly SupervisoryType[] = ['RR', 'RNR', 'REJ', 'SREJ'];
/**
 * The keys have the poll/final bit cleared, as linkFrameType clears it before the lookup.
 */
const UNNUMBERED_TYPES: ReadonlyMap<number, UnnumberedType> = new Map([
  [0x6f, 'SABME'],
  [0x2f, 'SABM'],
  [0x43, 'DISC'],
  [0x0f, 'DM'],
  [0x63, 'UA'],
  [0x87, 'FRMR'],
  [0x03, 'UI'],
  [0xaf, 'XID'],
  [0xe3, 'TEST'],
]);

/** Reads a UI frame, which is what APRS travels in. */
export function ax25ToFrame(bytes: Uint8Array): ParseResult<Frame> {
  const header = readHeader(bytes);
  if (!header.ok) return header;
  const { destination, source, path, control, controlAt } = header.value;
  if (control !== UI_CONTROL) return failure(bytes, `not a UI frame (control=0x${control.toString(16)})`);
  // Reading past the end gives undefined, which keeps a missing PID apart from a PID of zero.
  const pid = bytes[controlAt + 1];
  if (pid === undefined) return failure(bytes, 'AX.25 frame missing PID byte');
  const frame = { source, destination, path, payload: bytesToLatin1(bytes.subarray(controlAt + 2)) };
  const raw = formatTnc2(frame);
  // The PID is kept only when it differs from the usual one; frameToAx25 puts the same default
  // back when it is absent.
  return { ok: true, value: pid === NO_LAYER_3 ? { ...frame, raw } : { ...frame, raw, pid } };
}

/** Reads which frame of connected mode this is; its sequence numbers and data stay in `bytes`. */
export function ax25ToLinkFrame(bytes: Uint8Array): ParseResult<RawLinkFrame> {
  const header = readHeader(bytes);
  if (!header.ok) return header;
  const { destination, source, path, control } = header.value;
  if (control === UI_CONTROL) return failure(bytes, 'a UI frame, which is an APRS packet');
  return { ok: true, value: { destination, source, path, type: linkFrameType(control), bytes } };
}

export function describeLinkFrame(frame: RawLinkFrame): string {
  // The destination leads the route and the repeaters follow. Only they get the asterisk of a used
  // hop, as in "A>B,C*: SABM".
  const route = [formatCallsign(frame.destination), ...frame.path.map((hop) => formatCallsign(hop, true))];
  return `${formatCallsign(frame.source)}>${route.join(',')}: ${frame.type}`;
}

/** Throws when AX.25 can't carry the frame; the message is for the user. */
export function frameToAx25(frame: Frame): Uint8Array {
  const { destination, source, path } = frame;
  // Stricter than reading, which takes up to 11 addresses and so nine repeaters: a frame heard
  // with nine can't be written again.
  if (path.length > MAX_DIGIPEATERS) {
    throw new Error(`AX.25 carries at most ${MAX_DIGIPEATERS} repeaters; this path has ${path.length}.`);
  }
  for (const callsign of [destination, source, ...path]) {
    // Checked in upper case because a frame heard on the air may hold small letters;
    // writeAddressField makes the same conversion.
    if (!isAx25Address({ ...callsign, call: callsign.call.toUpperCase() })) {
      throw new Error(`${formatCallsign(callsign)} cannot be sent over AX.25.`);
    }
  }
  // The destination comes before the source on the wire, and readHeader takes them apart in that
  // order.
  const addresses = writeAddressField([
    { callsign: destination, flag: false },
    { callsign: source, flag: false },
    ...path.map((hop) => ({ callsign: hop, flag: hop.used === true })),
  ]);
  const bytes = new Uint8Array(addresses.length + 2 + frame.payload.length);
  bytes.set(addresses);
  bytes[addresses.length] = UI_CONTROL;
  bytes[addresses.length + 1] = frame.pid ?? NO_LAYER_3;
  // The array was sized by the payload's length in characters, so this needs one byte for each;
  // more would make `set` throw.
  bytes.set(latin1ToBytes(frame.payload), addresses.length + 2);
  return bytes;
}

/** Expects callsigns that are AX.25 addresses once they are in upper case. */
export function writeAddressField(addresses: readonly Ax25Address[]): Uint8Array {
  // An SSID above 15 would be lost here without an error: 16 << 1 is 0x20, which disappears in the
  // reserved bits and reads back as 0.
  const bytes = new Uint8Array(addresses.length * ADDRESS_SIZE);
  addresses.forEach(({ callsign, flag }, index) => {
    const start = index * ADDRESS_SIZE;
    const call = callsign.call.toUpperCase().padEnd(CALL_SIZE);
    // Each character sits in the upper seven bits, so "A" (0x41) becomes 0x82. The low bit stays
    // clear, which readAddressField insists on.
    for (let i = 0; i < CALL_SIZE; i++) bytes[start + i] = call.charCodeAt(i) << 1;
    const last = index === addresses.length - 1;
    // SSID 9 on the last address without a flag gives 0x60 | 0x12 | 0x01 = 0x73. The extension bit
    // is what ends the field for a reader.
    bytes[start + CALL_SIZE] =
      (flag ? FLAG_BIT : 0) | RESERVED_BITS | (callsign.ssid << 1) | (last ? EXTENSION_BIT : 0);
  });
  return bytes;
}

export function readAddressField(bytes: Uint8Array): ParseResult<AddressField> {
  if (bytes.length < SHORTEST_FRAME) return failure(bytes, 'AX.25 frame too short');
  const addresses: Ax25Address[] = [];
  // No count is known beforehand, so the loop runs until an extension bit, a bad address, the end
  // of the bytes or the limit of addresses returns from it.
  for (let start = 0; ; start += ADDRESS_SIZE) {
    if (start + ADDRESS_SIZE > bytes.length) return failure(bytes, 'truncated AX.25 address field');
    let call = '';
    let blankSeen = false;
    for (let i = start; i < start + CALL_SIZE; i++) {
      const byte = bytes[i]!;
      const code = byte >> 1;
      const blank = code === 0x20;
      // Blanks may only pad the end: once one is seen, a letter or digit behind it makes the
      // address invalid.
      if (byte & 1 || (blankSeen && !blank) || !(blank || isLetterOrDigit(code))) {
        const hex = byte.toString(16).padStart(2, '0');
        return failure(bytes, `invalid AX.25 ${addressName(addresses.length)} address (byte 0x${hex})`);
      }
      if (blank) blankSeen = true;
      else call += String.fromCharCode(code);
    }
    // Six blanks pass the loop above, so an empty call needs its own check.
    if (call === '') return failure(bytes, `empty AX.25 ${addressName(addresses.length)} address`);
    const last = bytes[start + CALL_SIZE]!;
    addresses.push({ callsign: { call, ssid: (last >> 1) & 0x0f }, flag: (last & FLAG_BIT) !== 0 });
    if (last & EXTENSION_BIT) return { ok: true, value: { addresses, end: start + ADDRESS_SIZE } };
    // Tested after the extension bit, so eleven addresses are accepted if the eleventh closes the
    // field.
    if (addresses.length === MOST_ADDRESSES_READ) return failure(bytes, 'too many AX.25 address fields');
  }
}

interface Header {
  readonly destination: Callsign;
  readonly source: Callsign;
  readonly path: readonly Callsign[];
  readonly control: number;
  readonly controlAt: number;
}

function readHeader(bytes: Uint8Array): ParseResult<Header> {
  const field = readAddressField(bytes);
  if (!field.ok) return field;
  const { addresses, end } = field.value;
  const [destination, source, ...repeaters] = addresses;
  // The field may close after its first address, which the length check doesn't rule out.
  if (!destination || !source) return failure(bytes, 'AX.25 frame missing source or destination');
  const control = bytes[end];
  if (control === undefined) return failure(bytes, 'AX.25 frame missing control byte');
  // `used` is set only on a hop that has repeated the frame; the others have no such property. The
  // flags of destination and source are dropped.
  const path = repeaters.map(({ callsign, flag }) => (flag ? { ...callsign, used: true } : callsign));
  const value = { destination: destination.callsign, source: source.callsign, path, control, controlAt: end };
  return { ok: true, value };
}

function linkFrameType(control: number): LinkFrameType {
  if ((control & 1) === 0) return 'I';
  if ((control & 3) === 1) return SUPERVISORY_TYPES[(control >> 2) & 3]!;
  return UNNUMBERED_TYPES.get(control & ~POLL_FINAL) ?? 'unknown';
}

/**
 * The first two addresses have names of their own, so index 2 is "digipeater 1".
 */
function addressName(index: number): string {
  return index === 0 ? 'destination' : index === 1 ? 'source' : `digipeater ${index - 1}`;
}

function isLetterOrDigit(code: number): boolean {
  return (code >= 0x30 && code <= 0x39) || (code >= 0x41 && code <= 0x5a) || (code >= 0x61 && code <= 0x7a);
}

/**
 * `raw` gives only the size, since the bytes of a frame aren't readable text.
 */
function failure(bytes: Uint8Array, error: string): ParseFailure {
  return { ok: false, error, raw: `<${bytes.length} byte AX.25 frame>` };
}
