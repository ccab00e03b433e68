import type { Socket } from 'node:net';
import {
  ax25ToFrame,
  type Frame,
  frameToAx25,
  KissCommand,
  KissDeframer,
  type KissFrame,
  kissEncode,
  TncHardware,
} from '../core';
import { FakeTcpServer } from './fake-tcp-server';
import { frameOf } from './frame-of';

/** What a client had the radio send: the AX.25 frame, and its TNC2 text where it is a packet. */
export interface Transmission {
  readonly port: number;
  readonly bytes: Uint8Array;
  readonly text: string | null;
}

/** A KISS TNC with a radio, reached over TCP. */
export class FakeKissTnc extends FakeTcpServer {
  /** Everything the radio sent, the latest one last. */
  readonly transmissions: Transmission[] = [];
  /** The last value of each KISS parameter that a client set, by its command. */
  readonly parameters = new Map<number, number>();
  /** The voltage it tells when asked, in millivolts; null for a TNC that knows nothing of its battery. */
  batteryMv: number | null = null;
  /** Who else hears the radio: joins TNCs to one channel. */
  onTransmit: (transmission: Transmission) => void = () => {};

  /** The packets the radio sent, as TNC2 text. */
  get packets(): readonly string[] {
    return this.transmissions.flatMap(({ text }) => text ?? []);
  }

  /** The radio hears an AX.25 frame, or a packet given as TNC2 text or frame. */
  hear(heard: Uint8Array | Frame | string, port = 0): void {
    const bytes = heard instanceof Uint8Array ? heard : frameToAx25(typeof heard === 'string' ? frameOf(heard) : heard);
    this.sendBytes(kissEncode(bytes, KissCommand.DataFrame, port));
  }

  protected welcome(socket: Socket): void {
    const deframer = new KissDeframer();
    socket.on('data', (data) => {
      for (const frame of deframer.push(data)) this.take(socket, frame);
    });
  }

  private take(socket: Socket, { port, command, data }: KissFrame): void {
    if (command === KissCommand.DataFrame) {
      const packet = ax25ToFrame(data);
      const transmission = { port, bytes: data, text: packet.ok ? packet.value.raw : null };
      this.transmissions.push(transmission);
      this.onTransmit(transmission);
    } else if (command !== KissCommand.SetHardware) {
      this.parameters.set(command, data[0] ?? 0);
    } else if (data[0] === TncHardware.GetBatteryLevel && this.batteryMv !== null) {
      const answer = Uint8Array.of(TncHardware.GetBatteryLevel, this.batteryMv >> 8, this.batteryMv & 0xff);
      socket.write(kissEncode(answer, KissCommand.SetHardware, port));
    }
  }
}
