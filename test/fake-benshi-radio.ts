/*
 * Plays the radio's end of a link. Bytes written to the stream go to `take`, which decodes one
 * message, has `answer` look up or change the state, and sends the reply back through `say`.
 */
import { BenshiCommand, decodeBenshiMessage, encodeBenshiFrame } from '../links/radios/benshi-protocol';
import type { ByteStream } from '../links/streams/byte-stream';
import { type ConnectionEvents, connectionStream } from '../links/streams/connection-stream';

const REPLY = 0x8000;
const OK = 0;
/** The frame that the radio sends before and after each of its answers. */
export const KISS = Uint8Array.of(0xc0, 0, 1, 0xff, 2, 0xc0);

/** A radio with two memories that answers on its link between KISS frames, byte by byte. */
export class FakeBenshiRadio {
  settings: Uint8Array = new Uint8Array(22).fill(0xa5).with(0, 0x10).with(1, 0x25).with(9, 0x00);
  block2: Uint8Array = new Uint8Array(52).fill(0xa5).with(1, 0xe5);
  readonly asked: number[] = [];
  /**
   * While set, writes are still answered with `OK` but change nothing, so a later read returns the
   * old bytes.
   */
  isStubborn = false;
  private link: ConnectionEvents | null = null;

  stream(): ByteStream {
    return connectionStream(async (events) => {
      this.link = events;
      return { write: async (bytes) => this.take(bytes), close() {} };
    }, 'closed');
  }

  say(bytes: Uint8Array): void {
    // One event per byte: the receiver has to put frames together itself.
    for (const byte of bytes) this.link?.data(Uint8Array.of(byte));
  }

  drop(): void {
    this.link?.closed();
  }

  answer(cmd: number, payload: Uint8Array): Uint8Array {
    this.asked.push(cmd);
    switch (cmd) {
      case BenshiCommand.DeviceInfo:
        return Uint8Array.of(OK, 1, 0, 2, 0, 0xf1, 0x23, 0, 0, 4);
      case BenshiCommand.ReadSettings:
        return Uint8Array.of(OK, ...this.settings);
      case BenshiCommand.WriteSettings:
        if (!this.isStubborn) this.settings = payload;
        return Uint8Array.of(OK);
      case BenshiCommand.ReadBlock2:
        return Uint8Array.of(OK, ...this.block2);
      case BenshiCommand.WriteBlock2:
        if (!this.isStubborn) this.block2 = payload;
        return Uint8Array.of(OK);
      case BenshiCommand.ReadChannel:
        return Uint8Array.of(OK, ...memory(payload[0]!));
      default:
        return Uint8Array.of(3);
    }
  }

  private take(bytes: Uint8Array): void {
    // The message starts after four bytes of the frame. Nothing is buffered, so one write must
    // hold a whole frame; what can't be decoded gets no answer, not even `KISS`.
    const message = decodeBenshiMessage(bytes.slice(4));
    if (!message) return;
    const reply = encodeBenshiFrame(message.cmd, this.answer(message.cmd, message.payload));
    this.say(KISS);
    // Marks the frame as a reply in the byte at offset 6: 0x8000 >> 8 is 0x80, so 0x00 there
    // becomes 0x80.
    this.say(reply.with(6, reply[6]! | (REPLY >> 8)));
    this.say(KISS);
  }
}

/** Memories 1 and 3 of four hold something. */
function memory(index: number): Uint8Array {
  const record = new Uint8Array(25);
  // An odd index gives an empty memory of 25 zero bytes. Index 2 gets 144,800,000 + 2,000 =
  // 144,802,000 in bytes 1 to 4.
  if (index % 2 === 1) return record;
  new DataView(record.buffer).setUint32(1, 144_800_000 + index * 1000);
  return record.with(0, index).with(15, 0x41).with(16, 0x01).with(17, 0x42);
}
