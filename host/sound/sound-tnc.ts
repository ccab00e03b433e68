import { setTimeout as sleep } from 'node:timers/promises';
import { KissCommand, KissDeframer, kissEncode } from '../../core';
import { uptime } from '../../foundation/time/uptime';
import { fx25Bits } from '../../modem/fx25';
import { bitsOf, FLAG, frameBits } from '../../modem/hdlc';
import { modulate } from '../../modem/modulator';
import { fromPcm } from '../../modem/pcm';
import { Receiver } from '../../modem/receiver';
import { type ModemMode, TONES } from '../../modem/tones';
import type { RadioKeying } from './radio-keying';
import type { SoundPieces } from './sound-card';
import { SAMPLE_RATE } from './sound-system';

/** No transmission of packets is longer, so that others get their turn and a fault never blocks the channel. */
const LONGEST_BURST_MS = 30_000;
/** How much longer than its sound a transmission may take: sound devices need a moment to start and to end. */
const PLAYING_TAKES_MS = 3000;
export const LONGEST_KEYING_MS = LONGEST_BURST_MS + PLAYING_TAKES_MS;
/** Morse code and pictures take longer than that, so the radio is told again and again that it goes on. */
const KEY_AGAIN_MS = LONGEST_KEYING_MS / 3;
/** After that a packet is old news. */
const LONGEST_WAIT_MS = 60_000;

interface WaitingPacket {
  readonly frame: Uint8Array;
  /** For how long others had the channel. */
  readonly waitedMs: number;
}

/** A picture or Morse code on its way out. */
interface SoundOnAir {
  readonly sent: Promise<void>;
  /** By the uptime. */
  readonly endsAt: number;
  readonly ending: AbortSignal;
}

export interface SoundTncOptions {
  readonly mode: ModemMode;
  readonly maximumEffort: boolean;
  /** 16, 32 or 64; 0 sends without FX.25. */
  readonly fx25CheckBytes: number;
  readonly keying: RadioKeying;
  /** Whether its sound card still sends what was begun before this TNC was there. */
  readonly isTaken: () => boolean;
  /** Completes when `play` will begin at once. */
  readonly ready: () => Promise<void>;
  /** Completes when the last sample has left the sound card. Aborting ends the sound at once. */
  readonly play: (sound: SoundPieces, signal: AbortSignal) => Promise<void>;
  /** KISS bytes for the station. */
  readonly onData: (bytes: Uint8Array) => void;
  /** For the link's journal. */
  readonly note: (text: string) => void;
  /** It can't transmit any more. */
  readonly onFailure: (error: Error) => void;
}

/** A KISS TNC made of a sound card: it takes and gives KISS bytes, and waits for its turn on the channel. */
export class SoundTnc {
  readonly receiver: Receiver;
  isTransmitting = false;
  burstsSent = 0;

  private readonly options: SoundTncOptions;
  private readonly deframer = new KissDeframer();
  private readonly stopping = new AbortController();
  private queue: readonly WaitingPacket[] = [];
  private sending: Promise<void> | null = null;
  private sound: SoundOnAir | null = null;

  // As KISS has them: times in steps of 10 ms, and 255 for always.
  private txDelay = 50;
  private persistence = 63;
  private slotTime = 10;
  private txTail = 0;
  private isFullDuplex = false;

  constructor(options: SoundTncOptions) {
    this.options = options;
    const { mode, maximumEffort } = options;
    this.receiver = new Receiver({
      mode,
      maximumEffort,
      sampleRate: SAMPLE_RATE,
      onFrame: (frame) => options.onData(kissEncode(frame)),
    });
  }

  hear(samples: Int16Array): void {
    // Many cables and cards lead a part of the station's own sound back to it.
    if (this.isTransmitting && !this.isFullDuplex) return;
    this.receiver.push(fromPcm(samples));
  }

  write(bytes: Uint8Array): void {
    for (const { port, command, data } of this.deframer.push(bytes)) {
      if (port !== 0) continue;
      if (command === KissCommand.DataFrame) this.enqueue(data);
      else if (data.length > 0) this.setParameter(command, data[0]!);
    }
    if (this.queue.length === 0 || this.sending || this.stopping.signal.aborted) return;
    this.sending = this.sendQueue()
      .catch((error: Error) => {
        if (!this.stopping.signal.aborted) this.options.onFailure(error);
      })
      .finally(() => {
        this.sending = null;
      });
  }

  /**
   * Sends something else over the same radio, such as Morse code or a picture. Packets wait for its end, and are refused
   * while that is too far away.
   */
  async sendSound(sound: SoundPieces, seconds: number, signal: AbortSignal): Promise<void> {
    if (this.sound) throw new Error('The audio channel is sending something else.');
    const ending = AbortSignal.any([signal, this.stopping.signal]);
    const sent = this.transmitSound(sound, seconds, ending);
    this.sound = { sent, endsAt: uptime() + seconds * 1000, ending };
    try {
      await sent;
    } catch (error) {
      ending.throwIfAborted();
      throw error;
    } finally {
      this.sound = null;
    }
  }

  /** Ends a transmission that is under way, and lets go of the radio. */
  async stop(): Promise<void> {
    this.stopping.abort(new Error('The audio channel has stopped.'));
    await this.sending;
    await this.sound?.sent.catch(() => {
      // Whoever sends it is told.
    });
    await this.options.keying.release();
  }

  /** Fails where the packet would be old news by its turn, so that nobody takes it for sent. */
  private enqueue(frame: Uint8Array): void {
    const { sound } = this;
    if (sound && !sound.ending.aborted && sound.endsAt - uptime() > LONGEST_WAIT_MS) {
      throw new Error('A picture or Morse code is on the air for longer than a packet can wait.');
    }
    // Another copy would go out right behind the one that still waits.
    if (this.queue.some((waiting) => Buffer.compare(waiting.frame, frame) === 0)) return;
    this.queue = [...this.queue, { frame, waitedMs: 0 }];
  }

  private setParameter(command: number, value: number): void {
    if (command === KissCommand.TxDelay) this.txDelay = value;
    else if (command === KissCommand.Persistence) this.persistence = value;
    else if (command === KissCommand.SlotTime) this.slotTime = value;
    else if (command === KissCommand.TxTail) this.txTail = value;
    else if (command === KissCommand.FullDuplex) this.isFullDuplex = value !== 0;
  }

  private async sendQueue(): Promise<void> {
    while (this.queue.length > 0) {
      await this.options.ready();
      if (!(await this.waitForTurn())) return;
      const { bits, count } = this.nextBurst();
      this.queue = this.queue.slice(Math.max(1, count));
      if (count > 0) await this.transmitPackets(bits);
      else this.options.note('A packet is too long for one transmission and was not transmitted.');
    }
  }

  /**
   * Stations that wait for the same one to end would all begin at once, so each lets chance decide, slot by slot. False
   * when nothing is left to send.
   */
  private async waitForTurn(): Promise<boolean> {
    const slotMs = Math.max(1, this.slotTime) * 10;
    while (this.queue.length > 0) {
      const isFree = !this.sound && !this.options.isTaken();
      if (isFree && this.isFullDuplex) return true;
      if (isFree && !this.receiver.hearsSignal && Math.random() * 256 <= this.persistence) return true;
      await sleep(slotMs, null, { signal: this.stopping.signal });
      if (!this.sound) this.dropOldNews(slotMs);
    }
    return false;
  }

  private dropOldNews(slotMs: number): void {
    const waiting = this.queue.map(({ frame, waitedMs }) => ({ frame, waitedMs: waitedMs + slotMs }));
    this.queue = waiting.filter(({ waitedMs }) => waitedMs < LONGEST_WAIT_MS);
    const dropped = waiting.length - this.queue.length;
    if (dropped > 0) this.options.note(`The channel was busy for a minute. Packets not transmitted: ${dropped}.`);
  }

  /** As many of the waiting frames as one transmission holds. */
  private nextBurst(): { readonly bits: readonly number[]; readonly count: number } {
    const { baud } = TONES[this.options.mode];
    const flags = (tensOfMs: number) => Array.from({ length: Math.ceil((tensOfMs * baud) / 800) }, () => FLAG);
    const bits = bitsOf(flags(this.txDelay));
    const tail = bitsOf([FLAG, ...flags(this.txTail)]);
    const room = (LONGEST_BURST_MS * baud) / 1000 - tail.length;
    let count = 0;
    for (const { frame } of this.queue) {
      const more = fx25Bits(frame, this.options.fx25CheckBytes) ?? frameBits(frame);
      if (bits.length + more.length > room) break;
      for (const bit of more) bits.push(bit);
      count++;
    }
    return { bits: [...bits, ...tail], count };
  }

  private async transmitPackets(bits: readonly number[]): Promise<void> {
    const sound = modulate(bits, this.options.mode, SAMPLE_RATE);
    await this.transmit(0, [sound], sound.length / SAMPLE_RATE, this.stopping.signal);
    this.burstsSent++;
  }

  private async transmitSound(sound: SoundPieces, seconds: number, signal: AbortSignal): Promise<void> {
    await this.options.ready();
    while (this.isTransmitting) {
      await sleep(10, null, { signal });
      await this.options.ready();
    }
    await this.transmit(this.txDelay * 10, sound, seconds, signal);
  }

  private async transmit(delayMs: number, sound: SoundPieces, seconds: number, signal: AbortSignal): Promise<void> {
    signal.throwIfAborted();
    const { keying, play } = this.options;
    const limit = AbortSignal.timeout(Math.ceil(delayMs + seconds * 1000) + PLAYING_TAKES_MS);
    const unkeyed = new AbortController();
    let keyedAgain = Promise.resolve();
    const keyingAgain = setInterval(() => {
      keyedAgain = keying.key(true).catch((error) => unkeyed.abort(error));
    }, KEY_AGAIN_MS);
    this.isTransmitting = true;
    try {
      await keying.key(true);
      await sleep(delayMs, null, { signal });
      await play(sound, AbortSignal.any([limit, unkeyed.signal, signal]));
    } catch (error) {
      if (!limit.aborted) throw error;
      throw new Error('The sound device did not finish a transmission, so it was ended by the watchdog.');
    } finally {
      clearInterval(keyingAgain);
      // An order that is still on its way to the radio must not come after this one.
      await keyedAgain;
      await this.unkey();
      this.isTransmitting = false;
      void this.options.ready();
    }
  }

  /** A radio that doesn't hear that is let go with the whole channel, whatever was sent. */
  private async unkey(): Promise<void> {
    await this.options.keying.key(false).catch((error: Error) => this.options.onFailure(error));
  }
}
