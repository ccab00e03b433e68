import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { once } from 'node:events';
import { pipeline, Readable } from 'node:stream';
import { chosenSoundDevice } from '../../links/sound/audio-channel';
import type { DesktopAudioDevice, DesktopAudioDevices } from '../../links/sound/desktop-modem';
import { ALSA } from './alsa-programs';
import { PORTAUDIO } from './portaudio-programs';
import { DEFAULT_DEVICE, type SoundSystem, type StandBy } from './sound-system';

/** Even silence is sound. A device that delivers none for so long has hung. */
const NO_SOUND_MS = 10_000;
/** A program whose driver hangs can't be ended, and nobody waits for it: a radio may be keyed for its sound. */
const ENDS_WITHIN_MS = 1000;
/** A device that can't be used for playing says so by then. */
export const PLAYS_AFTER_MS = 300;

/** Linux can do what the others do, so that it can be tried there. */
export function soundSystem(): SoundSystem {
  return process.platform === 'linux' && process.env.QUILVANE_SOUND !== 'portaudio' ? ALSA : PORTAUDIO;
}

export async function listSoundDevices(): Promise<DesktopAudioDevices> {
  try {
    return await soundSystem().list();
  } catch (error) {
    throw explained(error);
  }
}

/** By the id of a chosen device, what was plugged in beside it. That belongs to other radios, also where it has its name. */
const others = new Map<string, readonly string[]>();

/** One that the system lists, or its own choice: the computer's speakers are no stand-in for a missing radio. */
export function deviceOf(listed: readonly DesktopAudioDevice[], id: string, name: string): DesktopAudioDevice {
  if (id === '') return DEFAULT_DEVICE;
  const { connectionOf } = soundSystem();
  const known = others.get(id) ?? [];
  const possible = listed.filter((one) => !known.includes(connectionOf(one)));
  const device = chosenSoundDevice(possible, id, name);
  if (!device) throw new Error(`The sound device “${name || id}” is not connected.`);
  const beside = listed.map(connectionOf).filter((connection) => connection !== connectionOf(device));
  others.set(id, beside);
  return device;
}

/** The system's own choice can be on any card. */
export function areOnOneCard(one: DesktopAudioDevice, other: DesktopAudioDevice): boolean {
  return soundSystem().areOnOneCard(one, other);
}

/** With a single sound card the system's own choice is no secret. */
export function onlyChoice(device: DesktopAudioDevice, listed: readonly DesktopAudioDevice[]): DesktopAudioDevice {
  const [first] = listed;
  const isOnly = first && listed.every((other) => areOnOneCard(first, other));
  return device === DEFAULT_DEVICE && isOnly ? first : device;
}

interface SoundInput {
  /** Others hear the same samples: they are to be left as they are. */
  readonly onSound: (samples: Int16Array) => void;
  /** The computer was too slow, and some sound is lost. */
  readonly onOverrun: () => void;
  /** The device is gone. */
  readonly onEnd: (error: Error) => void;
}

/** A sound card records once at a time, so all who listen to it share that. */
interface Recording {
  readonly inputs: Set<SoundInput>;
  /** Completes when the first sound has come. */
  readonly begun: Promise<unknown>;
  /** Completes when others can have the device. */
  readonly stop: () => Promise<void>;
  isStopping: boolean;
}

const recordings = new Map<string, Recording>();

/**
 * Completes when the first sound has come. Answers how to end it, which completes when the device is free, or still in
 * use by others.
 */
export async function listenTo(device: DesktopAudioDevice, input: SoundInput): Promise<() => Promise<void>> {
  let recording = recordings.get(device.id);
  while (recording?.isStopping) {
    await recording.stop();
    recording = recordings.get(device.id);
  }
  if (!recording) {
    recording = record(device);
    recordings.set(device.id, recording);
  }
  const { inputs, begun, stop } = recording;
  inputs.add(input);
  await begun;
  return async () => {
    inputs.delete(input);
    if (inputs.size === 0) await stop();
  };
}

function record(device: DesktopAudioDevice): Recording {
  const inputs = new Set<SoundInput>();
  const ending = new AbortController();
  const recorder = soundSystem().record(device);
  const ended = endOf(recorder, device, ending.signal, () => {
    for (const input of inputs) input.onOverrun();
  });
  const waitForSound = () => setTimeout(() => ending.abort(), NO_SOUND_MS);
  let patience = waitForSound();
  let rest: Buffer = Buffer.alloc(0);
  recorder.stdout.on('data', (bytes: Buffer) => {
    clearTimeout(patience);
    patience = waitForSound();
    const all = rest.length === 0 ? bytes : Buffer.concat([rest, bytes]);
    const whole = all.length & ~1;
    rest = all.subarray(whole);
    const samples = samplesOf(all.subarray(0, whole));
    for (const input of inputs) input.onSound(samples);
  });
  const failed = ended.then((error) => {
    clearTimeout(patience);
    recordings.delete(device.id);
    throw error ?? new Error(`${described(device)} has stopped.`);
  });
  const begun = Promise.race([once(recorder.stdout, 'data'), failed]);
  begun.then(
    () =>
      failed.catch((error: Error) => {
        for (const input of [...inputs]) input.onEnd(error);
      }),
    () => {},
  );
  const recording: Recording = {
    inputs,
    begun,
    isStopping: false,
    async stop() {
      recording.isStopping = true;
      ending.abort();
      await failed.catch(() => {});
    },
  };
  return recording;
}

/** Sound to play, in pieces that are asked for as they are needed. */
export type SoundPieces = Iterable<Int16Array>;
/** Pieces that come when they come. */
type LiveSound = AsyncIterable<Int16Array>;

/** For a device that sound will be sent to again and again. */
export function standBy(device: DesktopAudioDevice): StandBy {
  return soundSystem().standBy(device);
}

/** Completes when the last sample has left the device. Aborting ends the sound at once. */
export async function play(
  device: DesktopAudioDevice,
  sound: SoundPieces | LiveSound,
  signal: AbortSignal,
): Promise<void> {
  signal.throwIfAborted();
  const player = soundSystem().play(device);
  pipeline(Readable.from(bytesOf(sound), { highWaterMark: 1 }), player.stdin, () => {
    // The player has ended, and says why.
  });
  const error = await endOf(player, device, signal);
  signal.throwIfAborted();
  if (error) throw error;
}

/** Why a program has ended; null when it did its work. Aborting ends it. */
async function endOf(
  program: ChildProcessWithoutNullStreams,
  device: DesktopAudioDevice,
  signal: AbortSignal,
  onOverrun: () => void = () => {},
): Promise<Error | null> {
  let said = '';
  program.stderr.on('data', (bytes: Buffer) => {
    const text = bytes.toString();
    if (text.includes('overrun!!!')) onOverrun();
    said = (said + text).slice(-1000);
  });
  try {
    if ((await exitOf(program, signal)) === 0) return null;
    const reason = /: ([^:]+)$/.exec(said.trim())?.[1];
    if (device === DEFAULT_DEVICE && reason === soundSystem().withoutCard) return new Error('No sound card was found.');
    return new Error(`${described(device)} could not be used${reason ? `: ${reason}.` : WITHOUT_REASON}`);
  } catch (error) {
    return explained(error);
  }
}

/** The program's exit code; null when it was ended. */
function exitOf(program: ChildProcessWithoutNullStreams, signal: AbortSignal): Promise<number | null> {
  return new Promise((resolve, reject) => {
    const end = () => {
      program.kill('SIGKILL');
      setTimeout(() => {
        for (const pipe of [program.stdin, program.stdout, program.stderr]) pipe.destroy();
        resolve(null);
      }, ENDS_WITHIN_MS);
    };
    signal.addEventListener('abort', end);
    program.once('error', reject);
    program.once('close', (code) => {
      signal.removeEventListener('abort', end);
      resolve(code);
    });
  });
}

/** macOS ends whoever has no leave to listen, and can't ask for it when the station starts at login. */
const WITHOUT_REASON =
  process.platform === 'darwin' ? '. Start the station in the Terminal, and allow that to use the microphone.' : '.';

function described({ name }: DesktopAudioDevice): string {
  return name === '' ? 'The system’s sound device' : `The sound device “${name}”`;
}

/** Elsewhere nobody can install it: the station's start does. */
const REMEDY =
  process.platform === 'linux'
    ? 'Install it.'
    : 'The station installs it when it is started with an internet connection.';

/** Whatever fails without it, fails for that reason. */
function explained(error: unknown): Error {
  const missing = soundSystem().missingPackage();
  return missing === null ? (error as Error) : new Error(`The audio modem needs the package ${missing}. ${REMEDY}`);
}

async function* bytesOf(sound: SoundPieces | LiveSound): AsyncGenerator<Buffer> {
  for await (const { buffer, byteOffset, byteLength } of sound) yield Buffer.from(buffer, byteOffset, byteLength);
}

/** Copied, because the bytes may begin where no 16-bit number can. */
function samplesOf(bytes: Buffer): Int16Array {
  return new Int16Array(Uint8Array.from(bytes).buffer);
}
