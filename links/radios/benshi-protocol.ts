import { asError } from '../../foundation/as-error';
import { TaskQueue } from '../../foundation/task-queue';

/**
 * The control protocol of the radios that Benshi makes and others sell. Over Bluetooth classic its frames travel
 * between the KISS frames; over Bluetooth LE its messages, frames without their head, have a channel of their own.
 */
export const BenshiCommand = {
  DeviceInfo: 4,
  ReadSettings: 10,
  WriteSettings: 11,
  ReadChannel: 13,
  ReadBlock2: 33,
  WriteBlock2: 34,
} as const;

export interface BenshiMessage {
  readonly cmd: number;
  readonly reply: boolean;
  readonly payload: Uint8Array;
}

const FRAME_HEAD = [0xff, 0x01, 0x00] as const;
const MESSAGE_HEAD = [0x00, 0x02] as const;
/** The head of the frame, with the length of the payload at its end. */
const FRAME_ONLY_BYTES = 4;
const HEADER_BYTES = 8;
const REPLY_FLAG = 0x80;
const FEND = 0xc0;

export function encodeBenshiFrame(cmd: number, payload: Uint8Array = new Uint8Array()): Uint8Array {
  if (payload.length > 255) throw new Error(`Benshi payload too long: ${payload.length}`);
  const command = [(cmd >> 8) & ~REPLY_FLAG, cmd & 0xff];
  return Uint8Array.of(...FRAME_HEAD, payload.length, ...MESSAGE_HEAD, ...command, ...payload);
}

export function encodeBenshiMessage(cmd: number, payload?: Uint8Array): Uint8Array {
  return encodeBenshiFrame(cmd, payload).slice(FRAME_ONLY_BYTES);
}

export function decodeBenshiMessage(bytes: Uint8Array): BenshiMessage | null {
  if (bytes.length < 4 || !MESSAGE_HEAD.every((byte, place) => bytes[place] === byte)) return null;
  const high = bytes[2]!;
  return {
    cmd: ((high & ~REPLY_FLAG) << 8) | bytes[3]!,
    reply: (high & REPLY_FLAG) !== 0,
    payload: bytes.slice(4),
  };
}

export interface BenshiDeviceInfo {
  readonly vendorId: number;
  readonly productId: number;
  /** "1.2.3" */
  readonly firmware: string;
  readonly memoryCount: number;
}

export function parseDeviceInfo(info: Uint8Array): BenshiDeviceInfo {
  if (info.length < 9) throw new Error(`device info too short: ${info.length}`);
  const view = viewOf(info);
  const firmware = view.getUint16(4);
  return {
    vendorId: view.getUint8(0),
    productId: view.getUint16(1),
    firmware: [8, 4, 0].map((shift) => (firmware >> shift) & 0x0f).join('.'),
    memoryCount: view.getUint8(8),
  };
}

// The radio's settings come and go as whole blocks. Whatever isn't named here is written back as it was read.

export const SETTINGS_LENGTH = 22;
export const BLOCK2_LENGTH = 52;
const CHANNEL_RECORD_LENGTH = 25;

const DATA_CHANNEL = 5;
const DATA_MODE = 1;
const DATA_MODE_BIT = 0x10;

/** The memory on which the radio carries APRS, from 1; 0 for the channel that it is on. */
export function dataChannelOf(settings: Uint8Array): number {
  requireSettings(settings);
  return settings[DATA_CHANNEL]!;
}

export function withDataChannel(settings: Uint8Array, channel: number): Uint8Array {
  requireSettings(settings);
  return withByte(settings, DATA_CHANNEL, channel);
}

/** Whether the radio keeps to its data channel at all. */
export function dataModeOf(block2: Uint8Array): boolean {
  requireBlock2(block2);
  return (block2[DATA_MODE]! & DATA_MODE_BIT) !== 0;
}

export function withDataMode(block2: Uint8Array, on: boolean): Uint8Array {
  requireBlock2(block2);
  const others = block2[DATA_MODE]! & ~DATA_MODE_BIT;
  return withByte(block2, DATA_MODE, on ? others | DATA_MODE_BIT : others);
}

/** The index of the channel that the radio is on. */
export function activeChannelOf(settings: Uint8Array): number {
  requireSettings(settings);
  const [low, selector, high] = [settings[0]!, settings[1]! >> 4, settings[9]!];
  const isSecond = selector === 2;
  return isSecond ? ((high & 0x0f) << 4) | (low & 0x0f) : (high & 0xf0) | (low >> 4);
}

function withByte(block: Uint8Array, place: number, byte: number): Uint8Array {
  const changed = block.slice();
  changed[place] = byte;
  return changed;
}

function requireSettings({ length }: Uint8Array): void {
  if (length !== SETTINGS_LENGTH) throw new Error(`settings block is ${length} bytes, not ${SETTINGS_LENGTH}`);
}

function requireBlock2({ length }: Uint8Array): void {
  if (length !== BLOCK2_LENGTH) throw new Error(`block 2 is ${length} bytes, not ${BLOCK2_LENGTH}`);
}

export interface BenshiChannel {
  /** From 0 for memories; the two VFOs have numbers of their own. */
  readonly index: number;
  readonly frequencyHz: number;
  readonly otherFrequencyHz: number;
  readonly name: string;
}

/** The indexes of the first and the second VFO. */
export const VFO_CHANNELS = [252, 251] as const;

/** Null for an empty memory. */
export function parseChannel(record: Uint8Array): BenshiChannel | null {
  if (record.length !== CHANNEL_RECORD_LENGTH) {
    throw new Error(`channel record is ${record.length} bytes, not ${CHANNEL_RECORD_LENGTH}`);
  }
  const view = viewOf(record);
  const [frequencyHz, otherFrequencyHz] = [view.getUint32(1), view.getUint32(5)];
  if (frequencyHz === 0 && otherFrequencyHz === 0) return null;
  return { index: view.getUint8(0), frequencyHz, otherFrequencyHz, name: channelName(record.subarray(15)) };
}

function channelName(bytes: Uint8Array): string {
  const end = bytes.indexOf(0);
  const written = end === -1 ? bytes : bytes.subarray(0, end);
  const name = Array.from(written, (byte) => (byte >= 32 && byte <= 126 ? String.fromCharCode(byte) : '?')).join('');
  return name.replace(/^ +| +$/g, '');
}

function viewOf({ buffer, byteOffset, byteLength }: Uint8Array): DataView {
  return new DataView(buffer, byteOffset, byteLength);
}

/** Takes the control frames out of a stream that carries KISS as well. They only begin where a KISS frame could. */
export class BenshiSplitter {
  private atBoundary = true;
  private pending: number[] = [];

  push(bytes: Uint8Array): { readonly kiss: Uint8Array; readonly frames: readonly BenshiMessage[] } {
    const kiss: number[] = [];
    const frames: BenshiMessage[] = [];
    for (const byte of bytes) {
      if (this.pending.length > 0) {
        this.pending.push(byte);
        const found = controlFrame(this.pending);
        if (found === 'incomplete') continue;
        if (found === 'none') kiss.push(...this.pending);
        else frames.push(found);
        this.atBoundary = found !== 'none' || byte === FEND;
        this.pending = [];
      } else if (this.atBoundary && byte === FRAME_HEAD[0]) {
        this.pending = [byte];
      } else {
        kiss.push(byte);
        this.atBoundary = byte === FEND;
      }
    }
    return { kiss: Uint8Array.from(kiss), frames };
  }

  reset(): void {
    this.atBoundary = true;
    this.pending = [];
  }
}

/** How a control frame begins; the length may be anything. */
const FRAME_START = [...FRAME_HEAD, null, ...MESSAGE_HEAD];

function controlFrame(pending: readonly number[]): BenshiMessage | 'incomplete' | 'none' {
  const isOther = pending.some((byte, place) => (FRAME_START[place] ?? byte) !== byte);
  if (isOther) return 'none';
  if (pending.length < HEADER_BYTES || pending.length !== HEADER_BYTES + pending[3]!) return 'incomplete';
  return decodeBenshiMessage(Uint8Array.from(pending.slice(FRAME_ONLY_BYTES))) ?? 'none';
}

/** The radio answered that it won't. */
export class BenshiStatusError extends Error {
  readonly cmd: number;
  readonly status: number;

  constructor(cmd: number, status: number) {
    super(`Benshi command ${cmd} answered status ${status}`);
    this.cmd = cmd;
    this.status = status;
  }
}

export class BenshiTimeoutError extends Error {
  readonly cmd: number;

  constructor(cmd: number) {
    super(`Benshi command ${cmd} got no reply`);
    this.cmd = cmd;
  }
}

const REPLY_MS = 2000;

/** Asks a radio one thing at a time. */
export class BenshiClient {
  private readonly write: (bytes: Uint8Array) => Promise<void>;
  private readonly timeoutMs: number;
  private readonly encode: typeof encodeBenshiFrame;
  private readonly requests = new TaskQueue();
  private waiting: { readonly cmd: number; readonly answer: (payload: Uint8Array) => void } | null = null;

  constructor(write: (bytes: Uint8Array) => Promise<void>, timeoutMs = REPLY_MS, encode = encodeBenshiFrame) {
    this.write = write;
    this.timeoutMs = timeoutMs;
    this.encode = encode;
  }

  /** What the radio answers, without its status. */
  request(cmd: number, payload?: Uint8Array): Promise<Uint8Array> {
    return this.requests.run(() => this.ask(cmd, payload));
  }

  /** The radio said something; whatever nobody waits for is ignored. */
  handle({ cmd, reply, payload }: BenshiMessage): void {
    if (!reply || this.waiting?.cmd !== cmd) return;
    const { answer } = this.waiting;
    this.waiting = null;
    answer(payload);
  }

  /** The link is gone: whatever was asked gets no answer any more. */
  abandon(): void {
    this.waiting = null;
  }

  private ask(cmd: number, payload: Uint8Array | undefined): Promise<Uint8Array> {
    return new Promise((resolve, reject) => {
      const fail = (error: Error) => {
        clearTimeout(timer);
        if (this.waiting === waiting) this.waiting = null;
        reject(error);
      };
      const timer = setTimeout(() => fail(new BenshiTimeoutError(cmd)), this.timeoutMs);
      const waiting = {
        cmd,
        answer: (reply: Uint8Array) => {
          clearTimeout(timer);
          const status = reply[0] ?? 255;
          if (status === 0) resolve(reply.slice(1));
          else reject(new BenshiStatusError(cmd, status));
        },
      };
      this.waiting = waiting;
      (async () => this.write(this.encode(cmd, payload)))().catch((error: unknown) => fail(asError(error)));
    });
  }
}
