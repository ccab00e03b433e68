/*
 * Runs the desktop host's audio modem as a byte stream and keeps track of which one is running.
 * Opening a stream subscribes to the host's events, starts the modem, compares what was started
 * with what was asked for, and only then publishes the link in `running`. Bytes go out through
 * `modem_write` and come in through the claim on the modem's id. Statistics and recording address
 * the modem by that same link, and Morse code and pictures read it to share its channel and
 * devices.
 */
import { bytesToBase64 } from '../../foundation/base64';
import { invoke, listen } from '../../foundation/desktop';
import type { Cm108Device, SoundDevice } from '../../native/link-modules/api';
import type { ByteStream, StreamNote } from '../streams/byte-stream';
import { connectionStream } from '../streams/connection-stream';
import { HostLinks } from '../streams/desktop-links';
import { isMissingCommand } from '../streams/desktop-serial';
import type { AudioModemOptions } from './audio-modem';

const HF_NEEDS_UPDATE_DESKTOP =
  'This version of the desktop app has no HF modem. Install the latest version to use HF 300.';
const CM108_NEEDS_UPDATE_DESKTOP =
  'This version of the desktop app cannot key a radio through a CM108 sound card. Install the latest version to use CM108 PTT.';

export type DesktopAudioDevice = SoundDevice;

export interface DesktopAudioDevices {
  readonly inputs: readonly DesktopAudioDevice[];
  readonly outputs: readonly DesktopAudioDevice[];
}

export interface DesktopModemStats {
  readonly running: boolean;
  readonly signalLevel: number;
  readonly framesDecoded: number;
  readonly fcsErrors: number;
  readonly framesRepaired: number;
  readonly channelBusy: boolean;
  readonly transmitting: boolean;
  readonly burstsSent: number;
  readonly overruns: number;
  readonly capturing: boolean;
  readonly inputName: string;
  readonly outputName: string;
}

/**
 * The options stay with the id so that other sound code can take over the modem's devices.
 */
interface DesktopModemLink {
  readonly id: number;
  readonly options: AudioModemOptions;
}

/**
 * What the host really started, which can differ from the options; `flawOf` compares the two.
 */
interface StartedModem {
  readonly id: number;
  readonly modemMode: string;
  readonly pttKind: string;
  readonly inputName: string;
  readonly outputName: string;
  /** Why it can't transmit. */
  readonly problem: string | null;
}

const NO_STATS: DesktopModemStats = {
  running: false,
  signalLevel: 0,
  framesDecoded: 0,
  fcsErrors: 0,
  framesRepaired: 0,
  channelBusy: false,
  transmitting: false,
  burstsSent: 0,
  overruns: 0,
  capturing: false,
  inputName: '',
  outputName: '',
};

const MOST_WAITING = 64;
/**
 * One of these anywhere in a note's text makes it a warning; the match is case-sensitive.
 */
const TROUBLE = ['could not', 'not transmitted', 'watchdog', 'dropped', 'stopped:'];

const modemLinks = new HostLinks('modem', MOST_WAITING);
let running: DesktopModemLink | null = null;
let stats = NO_STATS;
let isAskingStats = false;
/** Of the stream that was opened last. */
let noteModem: StreamNote = () => {};
let noting: Promise<unknown> | null = null;

export async function listDesktopAudioDevices(): Promise<DesktopAudioDevices> {
  return (await invoke('modem_devices')) as DesktopAudioDevices;
}

export async function listDesktopCm108Devices(): Promise<readonly Cm108Device[]> {
  try {
    return (await invoke('modem_ptt_devices')) as readonly Cm108Device[];
  } catch {
    // A failure looks like having no such device, whereas `listDesktopAudioDevices` passes its
    // failure on.
    return [];
  }
}

export function desktopModemLink(): DesktopModemLink | null {
  return running;
}

/** The readings that came last. Every call asks for newer ones, for the next call. */
export function desktopModemStats(): DesktopModemStats {
  if (running && !isAskingStats) void askStats(running);
  return stats;
}

async function askStats(link: DesktopModemLink): Promise<void> {
  isAskingStats = true;
  try {
    const answer = (await invoke('modem_stats', { id: link.id })) as Partial<DesktopModemStats>;
    // The modem may have closed or been replaced during the wait, and then the answer is dropped.
    // Fields that the host leaves out take their idle values.
    if (running === link) stats = { ...NO_STATS, ...answer };
  } catch {
    // The next call asks again.
  } finally {
    isAskingStats = false;
  }
}

/** Records what the modem hears. Answers the host's text for the user, or null when it can't. */
export async function startDesktopModemCapture(seconds: number): Promise<string | null> {
  if (!running) return null;
  try {
    return (await invoke('modem_capture', { id: running.id, seconds })) as string;
  } catch {
    return null;
  }
}

export function createDesktopAudioModemStream(options: AudioModemOptions, note: StreamNote = () => {}): ByteStream {
  let problem: string | null = null;
  const stream = connectionStream(async (events) => {
    noteModem = note;
    // Both subscriptions stand before the modem starts, so that its first events find a listener.
    await Promise.all([modemLinks.listen(), listenToNotes()]);
    const started = await startModem(options);
    const { id, modemMode, pttKind, inputName, outputName } = started;
    problem = started.problem;
    const flaw = flawOf(options, modemMode, pttKind);
    if (flaw !== null) {
      // The host's modem already runs at this point, so it has to be stopped before the opening
      // fails. `running` isn't set yet and needs no clearing.
      await invoke('modem_stop', { id });
      throw new Error(flaw);
    }
    // A new object for each opening, since `forget` and `askStats` tell links apart by identity.
    const link = { id, options };
    running = link;
    stats = { ...NO_STATS, running: true, inputName, outputName };
    modemLinks.claim(id, {
      data: events.data,
      // The host ended the modem by itself, so there is no `modem_stop` here.
      closed: (error) => {
        forget(link);
        events.closed(new Error(error ?? 'The audio modem stopped.'));
      },
    });
    return {
      write: async (bytes) => {
        // Each write replaces the problem known so far, including the one from the start; null
        // clears it.
        problem = (await invoke('modem_write', { id, data: bytesToBase64(bytes) })) as string | null;
      },
      async close() {
        // Before the wait, so that nobody is sent to a modem that is being stopped, even if the
        // command fails.
        forget(link);
        await invoke('modem_stop', { id });
      },
    };
  }, 'The audio modem is not running.');
  // A function, because the value changes with the start and with every write.
  return { ...stream, problem: () => problem };
}

async function startModem(options: AudioModemOptions): Promise<StartedModem> {
  try {
    return (await invoke('modem_start', { options })) as StartedModem;
  } catch (error) {
    // Only a command that the host doesn't know gets this text; other errors pass unchanged.
    throw isMissingCommand(error) ? new Error('The audio modem is not available on this computer.') : error;
  }
}

/** An older host starts with what it can do, and says so. */
function flawOf({ modemMode = 'vhf1200', cm108 }: AudioModemOptions, mode: string, pttKind: string): string | null {
  // Asking for "vhf1200", or for no mode, passes whatever the host answers; any other mode must
  // come back by the same name.
  if (modemMode !== 'vhf1200' && modemMode !== mode) return HF_NEEDS_UPDATE_DESKTOP;
  return cm108 && pttKind !== 'cm108' ? CM108_NEEDS_UPDATE_DESKTOP : null;
}

function forget(link: DesktopModemLink): void {
  // A stream that closes late must not clear the link of one opened after it.
  if (running !== link) return;
  running = null;
  stats = NO_STATS;
}

async function listenToNotes(): Promise<void> {
  // The promise is kept, so all streams share one subscription. The handler looks up `noteModem`
  // for each note, which therefore reaches the stream opened last.
  noting ??= listen('modem-note', (payload) => {
    const { text } = payload as { readonly text: string };
    noteModem(TROUBLE.some((word) => text.includes(word)) ? 'W' : 'I', text);
  });
  await noting;
}
