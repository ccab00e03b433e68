import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { timeOfDay } from '../../foundation/time/timing';
import { MEMORY_RATE } from '../../modem/sound-memory';
import type { SoundPieces } from './sound-card';
import { SAMPLE_RATE } from './sound-system';

const HEADER_BYTES = 44;

/** Some seconds of what the sound card delivers, for a file that every sound program opens. */
export class SoundRecording {
  private readonly sound: Buffer[] = [];
  private missing: number;

  constructor(seconds: number) {
    this.missing = seconds * SAMPLE_RATE;
  }

  /** Answers whether that was the last of it. */
  push(samples: Int16Array): boolean {
    const wanted = samples.slice(0, this.missing);
    this.sound.push(Buffer.from(wanted.buffer));
    this.missing -= wanted.length;
    return this.missing === 0;
  }

  /** Answers the file's path. */
  save(folder: string): string {
    const path = join(folder, `radio-${new Date(timeOfDay()).toISOString().slice(0, 19).replaceAll(':', '-')}.wav`);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(path, wavFile(this.sound, SAMPLE_RATE), { mode: 0o600 });
    return path;
  }
}

/** One channel of 16-bit samples as a file. */
export function wavFile(pieces: readonly Uint8Array[], sampleRate: number): Buffer {
  const sound = Buffer.concat(pieces);
  return Buffer.concat([wavHeader(sound.length, sampleRate), sound]);
}

/** What `wavFile` has made of sound for the memory, as sound for a device again. */
export function* recordedSound(file: Uint8Array): SoundPieces {
  const samples = new Int16Array(Uint8Array.from(file.subarray(HEADER_BYTES)).buffer);
  const times = SAMPLE_RATE / MEMORY_RATE;
  for (let start = 0; start < samples.length; start += MEMORY_RATE) {
    const length = times * Math.min(MEMORY_RATE, samples.length - start);
    yield Int16Array.from({ length }, (_, i) => {
      const place = start + Math.floor(i / times);
      const sample = samples[place]!;
      return sample + (((samples[place + 1] ?? sample) - sample) * (i % times)) / times;
    });
  }
}

function wavHeader(bytes: number, sampleRate: number): Buffer {
  const header = Buffer.alloc(HEADER_BYTES);
  header.write('RIFF', 0);
  header.writeUInt32LE(36 + bytes, 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(16, 16);
  // Plain samples, of one channel.
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(sampleRate, 24);
  header.writeUInt32LE(sampleRate * 2, 28);
  header.writeUInt16LE(2, 32);
  header.writeUInt16LE(16, 34);
  header.write('data', 36);
  header.writeUInt32LE(bytes, 40);
  return header;
}
