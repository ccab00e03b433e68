const FEND = 0xc0;
const FESC = 0xdb;
const TFEND = 0xdc;
const TFESC = 0xdd;

/** The longest frame that is believed, with its type byte. */
const MAX_FRAME = 4096;

export const KissCommand = {
  DataFrame: 0,
  TxDelay: 1,
  Persistence: 2,
  SlotTime: 3,
  TxTail: 4,
  FullDuplex: 5,
  SetHardware: 6,
  Return: 255,
} as const;

/** What a TNC can be asked in a SetHardware frame. */
export const TncHardware = {
  GetBatteryLevel: 6,
} as const;

export interface KissFrame {
  /** 0 to 15. */
  readonly port: number;
  /** 0 to 15; see `KissCommand`. */
  readonly command: number;
  readonly data: Uint8Array;
}

export function kissEncode(data: Uint8Array, command: number = KissCommand.DataFrame, port = 0): Uint8Array {
  // The type byte of a data frame on port 12 is 0xC0 and has to be escaped like any other byte.
  const type = ((port & 0x0f) << 4) | (command & 0x0f);
  const bytes = [FEND];
  appendEscaped(bytes, type);
  for (const byte of data) appendEscaped(bytes, byte);
  bytes.push(FEND);
  return Uint8Array.from(bytes);
}

export function kissHardwareRequest(subCommand: number, port = 0): Uint8Array {
  return kissEncode(Uint8Array.of(subCommand), KissCommand.SetHardware, port);
}

/** The voltage in a TNC's answer, or null when there is none. */
export function batteryMillivolts(data: Uint8Array): number | null {
  if (data.length < 3 || data[0] !== TncHardware.GetBatteryLevel) return null;
  const millivolts = (data[1]! << 8) | data[2]!;
  return millivolts === 0 ? null : millivolts;
}

/** Finds the frames in the byte stream of one TNC, however the bytes are cut into pieces. */
export class KissDeframer {
  /** Bytes that belonged to no delivered frame, ever since the deframer was made. */
  bytesDropped = 0;
  private inFrame = false;
  private escaped = false;
  private buffer = new Uint8Array(MAX_FRAME);
  private length = 0;

  push(bytes: Uint8Array): KissFrame[] {
    const frames: KissFrame[] = [];
    for (const byte of bytes) {
      if (byte === FEND) {
        // Many TNCs send a FEND before a frame as well as after it, which leaves an empty frame between two real ones.
        if (this.length > 0) frames.push(this.completedFrame());
        this.reset();
        this.inFrame = true;
      } else if (!this.inFrame) {
        this.bytesDropped++;
      } else if (this.escaped) {
        this.escaped = false;
        if (byte === TFEND) this.append(FEND);
        else if (byte === TFESC) this.append(FESC);
        else this.abandonFrame(2);
      } else if (byte === FESC) {
        this.escaped = true;
      } else {
        this.append(byte);
      }
    }
    return frames;
  }

  /** Forgets the frame that is under way. */
  reset(): void {
    this.inFrame = false;
    this.escaped = false;
    this.length = 0;
  }

  private append(byte: number): void {
    if (this.length === MAX_FRAME) this.abandonFrame(1);
    else this.buffer[this.length++] = byte;
  }

  private abandonFrame(bytesBeyondBuffer: number): void {
    this.bytesDropped += this.length + bytesBeyondBuffer;
    this.reset();
  }

  private completedFrame(): KissFrame {
    const type = this.buffer[0]!;
    return { port: type >> 4, command: type & 0x0f, data: this.buffer.slice(1, this.length) };
  }
}

function appendEscaped(bytes: number[], byte: number): void {
  if (byte === FEND) bytes.push(FESC, TFEND);
  else if (byte === FESC) bytes.push(FESC, TFESC);
  else bytes.push(byte);
}
