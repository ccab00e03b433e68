import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const TICK_MS = 20;
/** Faster than life, so that nobody sits through the packets. */
const BYTES_PER_TICK = 19_200;

interface Card {
  readonly name: string;
  /** Gives the sound that it hears. */
  readonly input: Server;
  /** Takes the sound that it plays. */
  readonly output: Server;
  readonly listeners: Set<Socket>;
  /** What is still in the air on its way to this card. */
  sound: Buffer;
}

/**
 * Sound cards whose radios hear each other. In their folder lie the programs by which Linux records and plays, which
 * know these cards alone; the folder belongs at the head of the search path.
 */
export class FakeSoundCards {
  readonly folder = mkdtempSync(join(tmpdir(), 'sound-'));
  /** How many transmissions each card has played. */
  readonly played = new Map<string, number>();
  /** Cards that loudspeakers hang on, which no radio hears. */
  readonly loudspeakers = new Set<string>();
  /** Cards that never come to the end of a sound. */
  readonly slow = new Set<string>();
  private busy = { card: '', side: 'output' };
  private cards: readonly Card[];
  private readonly transmissions = new Set<Socket>();
  private ticking: ReturnType<typeof setInterval> | undefined;

  constructor(...names: readonly string[]) {
    this.cards = names.map((name) => {
      const listeners = new Set<Socket>();
      const input = createServer((socket) => {
        listeners.add(socket);
        socket.on('error', () => socket.destroy());
        socket.on('close', () => listeners.delete(socket));
      });
      const output = createServer((socket) => {
        this.played.set(name, (this.played.get(name) ?? 0) + 1);
        socket.on('error', () => socket.destroy());
        if (this.slow.has(name)) return;
        socket.on('data', () => {});
        if (this.loudspeakers.has(name)) return;
        this.transmissions.add(socket);
        socket.on('close', () => this.transmissions.delete(socket));
        socket.on('data', (sound) => {
          for (const card of this.cards) if (card.name !== name) card.sound = Buffer.concat([card.sound, sound]);
        });
      });
      return { name, input, output, listeners, sound: Buffer.alloc(0) };
    });
  }

  async start(): Promise<void> {
    for (const { input, output } of this.cards) {
      for (const server of [input, output]) await once(server.listen(0, '127.0.0.1'), 'listening');
    }
    this.ticking = setInterval(() => this.tick(), TICK_MS);
    this.writePrograms();
  }

  /** Another program has one side of a card; an empty name ends that. */
  occupy(card: string, side: 'input' | 'output' = 'output'): void {
    this.busy = { card, side };
    this.writePrograms();
  }

  pullOut(name: string): void {
    const card = this.cards.find((entry) => entry.name === name);
    this.cards = this.cards.filter((entry) => entry !== card);
    this.writePrograms();
    for (const socket of card?.listeners ?? []) socket.destroy();
    card?.input.close();
    card?.output.close();
  }

  stop(): void {
    clearInterval(this.ticking);
    for (const { name } of this.cards) this.pullOut(name);
    rmSync(this.folder, { recursive: true, force: true });
  }

  private tick(): void {
    for (const card of this.cards) {
      // A long sound comes in pieces, and has no gaps where the computer is slower than this air.
      if (card.sound.length < BYTES_PER_TICK && this.transmissions.size > 0) continue;
      const next = Buffer.alloc(BYTES_PER_TICK);
      card.sound.copy(next);
      card.sound = card.sound.subarray(BYTES_PER_TICK);
      for (const socket of card.listeners) socket.write(next);
    }
  }

  private writePrograms(): void {
    this.write('arecord', 'input', (port) => `socat -u TCP:127.0.0.1:${port} STDOUT`);
    this.write('aplay', 'output', (port) => `socat -u STDIN TCP:127.0.0.1:${port}`);
  }

  private write(program: string, side: 'input' | 'output', run: (port: number) => string): void {
    const listing = this.cards.map(
      ({ name }, i) => `card ${i}: ${name} [Radio ${name}], device 0: USB Audio [USB Audio]`,
    );
    const failing = (reason: string) => `echo "${program}: main:831: audio open error: ${reason}" >&2; exit 1 ;;`;
    const choices = this.cards.map((card) => {
      const { port } = card[side].address() as AddressInfo;
      const isBusy = side === this.busy.side && card.name === this.busy.card;
      return `*" plughw:CARD=${card.name},DEV=0") ${isBusy ? failing('Device or resource busy') : `exec ${run(port)} ;;`}`;
    });
    const script = [
      '#!/bin/sh',
      'case "$*" in',
      `-l) echo '${listing.join('\n')}' ;;`,
      ...choices,
      `*) ${failing('No such file or directory')}`,
      'esac',
    ];
    writeFileSync(join(this.folder, program), script.join('\n'), { mode: 0o755 });
  }
}
