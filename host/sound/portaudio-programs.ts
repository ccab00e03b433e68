import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { DesktopAudioDevice } from '../../links/sound/desktop-modem';
import { outputOf } from '../program-output';
import { DEFAULT_DEVICE, type SoundSystem } from './sound-system';

const PROGRAM = fileURLToPath(new URL('./portaudio-program.mjs', import.meta.url));

/** The systems that the package brings the library for. */
const LIBRARIES = new Map([
  ['win32-x64', 'portaudio_x64.dll'],
  ['darwin-x64', 'libportaudio.dylib'],
  ['darwin-arm64', 'libportaudio.dylib'],
  ['linux-x64', 'libportaudio.so.2'],
]);

const STARTS_WITHIN_MS = 10_000;

interface WaitingPlayer {
  readonly player: ChildProcessWithoutNullStreams;
  /** Completes also when it has failed, or hangs. Whoever uses it then finds that out. */
  readonly isReady: Promise<unknown>;
}

/** Players that wait for their sound, by the ids of their devices. */
const waiting = new Map<string, WaitingPlayer>();

/** Windows and macOS have no programs of their own that record and play. */
export const PORTAUDIO: SoundSystem = {
  missingPackage: () => (libraryPath() === null ? 'PortAudio' : null),
  async list() {
    const output = await outputOf(process.execPath, taskOf('list'));
    const { inputs, outputs } = JSON.parse(output) as Readonly<Record<'inputs' | 'outputs', readonly string[]>>;
    const deviceOf = (name: string): DesktopAudioDevice => ({ id: name, name });
    return { inputs: inputs.map(deviceOf), outputs: outputs.map(deviceOf) };
  },
  record: ({ id }) => run('record', id),
  play({ id }) {
    const next = waiting.get(id);
    waiting.delete(id);
    return next && isAlive(next.player) ? next.player : run('play', id);
  },
  standBy({ id }) {
    let isOver = false;
    return {
      async ready() {
        if (isOver) return;
        let next = waiting.get(id);
        if (!next || !isAlive(next.player)) next = waitingPlayer(id);
        waiting.set(id, next);
        await next.isReady;
      },
      end() {
        isOver = true;
        waiting.get(id)?.player.kill();
        waiting.delete(id);
      },
    };
  },
  /** macOS calls both ends of a card alike. Windows has "Speakers (USB Audio)" and "Microphone (USB Audio)", cut if long. */
  areOnOneCard(one, other) {
    if (one === DEFAULT_DEVICE || other === DEFAULT_DEVICE) return false;
    const [card, otherCard] = [one, other].map(({ id }) => /\((.+?)\)?$/.exec(id)?.[1] ?? id) as [string, string];
    return card.startsWith(otherCard) || otherCard.startsWith(card);
  },
  connectionOf: () => '',
  withoutCard: 'No such device',
};

/** It says when it is ready. */
function waitingPlayer(device: string): WaitingPlayer {
  const player = run('play', device);
  const hangs = sleep(STARTS_WITHIN_MS, null, { ref: false });
  const isReady = Promise.race([once(player.stdout, 'data'), once(player, 'exit'), hangs]).catch(() => {});
  return { player, isReady };
}

function run(task: 'record' | 'play', device: string): ChildProcessWithoutNullStreams {
  const program = spawn(process.execPath, taskOf(task, device), { windowsHide: true });
  program.on('error', () => {
    // Whoever uses it learns that by its end.
  });
  return program;
}

function taskOf(task: string, ...device: readonly string[]): readonly string[] {
  return [PROGRAM, libraryPath() ?? '', task, ...device];
}

function isAlive({ exitCode, signalCode }: ChildProcessWithoutNullStreams): boolean {
  return exitCode === null && signalCode === null;
}

function libraryPath(): string | null {
  const library = LIBRARIES.get(`${process.platform}-${process.arch}`);
  if (library === undefined) return null;
  try {
    const { resolve } = createRequire(import.meta.url);
    resolve('koffi');
    return join(dirname(resolve('naudiodon2/package.json')), 'portaudio/bin', library);
  } catch {
    // The packages are installed where they are needed.
    return null;
  }
}
