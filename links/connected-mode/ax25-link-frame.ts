import {
  ax25ToLinkFrame,
  type Callsign,
  isAx25Address,
  type LinkFrameType,
  MAX_DIGIPEATERS,
  writeAddressField,
} from '../../core';

/** A frame of AX.25 connected mode, modulo 8. */
export interface LinkFrame {
  readonly destination: Callsign;
  readonly source: Callsign;
  readonly path: readonly Callsign[];
  readonly type: LinkFrameType;
  /** A command, or the response to one. */
  readonly command: boolean;
  readonly pollFinal: boolean;
  /** The number of an I frame; 0 in others. */
  readonly ns: number;
  /** The number expected next from the other side, in I and S frames; 0 in others. */
  readonly nr: number;
  /** Protocol id, in I and UI frames. */
  readonly pid: number | null;
  /** The data of I and UI frames. */
  readonly info: Uint8Array;
}

/** A frame to write. The station never asks for single frames, so there is no SREJ. */
export interface OutgoingLinkFrame {
  readonly destination: Callsign;
  readonly source: Callsign;
  readonly path?: readonly Callsign[];
  readonly type: 'I' | keyof typeof SUPERVISORY | keyof typeof UNNUMBERED;
  readonly command: boolean;
  readonly pollFinal?: boolean;
  readonly ns?: number;
  readonly nr?: number;
  readonly info?: Uint8Array;
}

const PID_NO_LAYER3 = 0xf0;

const ADDRESS_SIZE = 7;
const COMMAND_BIT = 0x80;
const POLL_FINAL = 0x10;
const SUPERVISORY = { RR: 0x01, RNR: 0x05, REJ: 0x09 } as const;
const UNNUMBERED = {
  SABM: 0x2f,
  SABME: 0x6f,
  DISC: 0x43,
  DM: 0x0f,
  UA: 0x63,
  FRMR: 0x87,
  UI: 0x03,
  XID: 0xaf,
  TEST: 0xe3,
} as const;

const NO_INFO = new Uint8Array(0);

/** Reads an AX.25 frame as KISS delivers it; null for what is none, and for APRS packets. */
export function readLinkFrame(bytes: Uint8Array): LinkFrame | null {
  const read = ax25ToLinkFrame(bytes);
  if (!read.ok) return null;
  const { destination, source, path, type } = read.value;
  const controlAt = ADDRESS_SIZE * (2 + path.length);
  const control = bytes[controlAt] ?? 0;
  const isNumbered = type === 'I';
  const carriesInfo = isNumbered || type === 'UI';
  const pid = carriesInfo ? bytes[controlAt + 1] : null;
  if (pid === undefined) return null;

  const toCommand = hasCommandBit(bytes, 0);
  const fromCommand = hasCommandBit(bytes, 1);
  return {
    destination,
    source,
    path,
    type,
    // The first versions of AX.25 set both bits alike and knew no responses.
    command: toCommand || !fromCommand,
    pollFinal: (control & POLL_FINAL) !== 0,
    ns: isNumbered ? (control >> 1) & 7 : 0,
    nr: isNumbered || (control & 3) === 1 ? control >> 5 : 0,
    pid,
    info: carriesInfo ? bytes.slice(controlAt + 2) : NO_INFO,
  };
}

/** Throws when AX.25 can't carry the frame; the message is for the user. */
export function writeLinkFrame(frame: OutgoingLinkFrame): Uint8Array {
  const { destination, source, path = [], type, info = NO_INFO } = frame;
  if (path.length > MAX_DIGIPEATERS) throw new Error(`AX.25 carries at most ${MAX_DIGIPEATERS} repeaters`);
  for (const { call, ssid } of [destination, source, ...path]) {
    if (!isAx25Address({ call: call.toUpperCase(), ssid })) {
      throw new Error(`${call}-${ssid} cannot be sent over AX.25`);
    }
  }
  const addresses = writeAddressField([
    { callsign: destination, flag: frame.command },
    { callsign: source, flag: !frame.command },
    ...path.map((callsign) => ({ callsign, flag: false })),
  ]);
  const rest = type === 'I' ? [controlOf(frame), PID_NO_LAYER3, ...info] : [controlOf(frame)];
  const bytes = new Uint8Array(addresses.length + rest.length);
  bytes.set(addresses);
  bytes.set(rest, addresses.length);
  return bytes;
}

export function sameStation(one: Callsign, other: Callsign): boolean {
  return one.ssid === other.ssid && one.call.toUpperCase() === other.call.toUpperCase();
}

/** The way back to where a frame came from. */
export function replyPath(path: readonly Callsign[]): readonly Callsign[] {
  return path.map(({ call, ssid }) => ({ call, ssid })).reverse();
}

/** The frame has passed all its digipeaters. One that hasn't will be heard again. */
export function arrived(frame: Pick<LinkFrame, 'path'>): boolean {
  return frame.path.every((hop) => hop.used === true);
}

function controlOf({ type, pollFinal = false, ns = 0, nr = 0 }: OutgoingLinkFrame): number {
  const poll = pollFinal ? POLL_FINAL : 0;
  if (type === 'I') return ((nr & 7) << 5) | poll | ((ns & 7) << 1);
  if (isSupervisory(type)) return ((nr & 7) << 5) | poll | SUPERVISORY[type];
  return UNNUMBERED[type] | poll;
}

function isSupervisory(type: OutgoingLinkFrame['type']): type is keyof typeof SUPERVISORY {
  return type in SUPERVISORY;
}

function hasCommandBit(bytes: Uint8Array, address: number): boolean {
  return ((bytes[address * ADDRESS_SIZE + ADDRESS_SIZE - 1] ?? 0) & COMMAND_BIT) !== 0;
}
