import { desktopInfo, invoke, listen } from '../../foundation/desktop';
import { noteApp } from '../../foundation/logs/app-log';
import type { AudioModemEvents, CwStats } from '../../native/link-modules/api';
import type { Unsubscribe } from '../listener-set';
import type { CwHandlers, CwListening, CwSendOptions } from './cw';
import { desktopModemLink } from './desktop-modem';

/** What the host tells of its listening. */
export interface DesktopCwStats extends CwStats {
  readonly listening: boolean;
  /** "audio-channel" while it listens through the running audio channel. */
  readonly source: string;
  /** -1 before anything was heard. */
  readonly markMsAgo: number;
  /** The type of the device that the sound comes from; 0 when not reported. */
  readonly inputRoute: number;
  /** How often the host fell behind and lost some sound. */
  readonly droppedChunks: number;
}

const IDLE: DesktopCwStats = {
  listening: false,
  source: '',
  level: 0,
  pitchHz: 0,
  wpm: 0,
  markMsAgo: -1,
  pattern: '',
  inputRoute: 0,
  droppedChunks: 0,
};

/** Something that the host knows. Reading it answers what came last, and asks for the next time. */
class Polled<T> {
  last: T;
  private readonly command: string;
  private readonly read: (answer: unknown) => T;
  private isAsking = false;

  constructor(command: string, read: (answer: unknown) => T) {
    this.command = command;
    this.read = read;
    this.last = read(undefined);
  }

  get(): T {
    if (!this.isAsking) void this.ask();
    return this.last;
  }

  private async ask(): Promise<void> {
    this.isAsking = true;
    try {
      this.last = this.read(await invoke(this.command));
    } catch {
      // The next call asks again.
    } finally {
      this.isAsking = false;
    }
  }
}

const stats = new Polled('cw_stats', (answer) => ({ ...IDLE, ...(answer as Partial<DesktopCwStats>) }));
const sending = new Polled('cw_is_sending', (answer) => answer === true);
let isNoting = false;

/** Also in the windows of a desktop host, which show what their station can do. */
export function isDesktopCwAvailable(): boolean {
  return desktopInfo()?.cw === true;
}

/** Through the audio channel while one runs, since it holds the sound card; else through the chosen device. */
export async function startDesktopCw({
  minHz,
  maxHz,
  inputDevice,
}: Pick<CwListening, 'minHz' | 'maxHz' | 'inputDevice'>): Promise<string> {
  const link = desktopModemLink();
  const { inputId, inputName } = link?.options.desktop ?? {
    inputId: inputDevice?.id ?? '',
    inputName: inputDevice?.name ?? '',
  };
  const options = { minHz, maxHz, inputId, inputName, viaChannel: link !== null };
  const source = (await invoke('cw_start', { options })) as string;
  stats.last = { ...IDLE, listening: true, source };
  return source;
}

export async function stopDesktopCw(): Promise<void> {
  stats.last = IDLE;
  await invoke('cw_stop');
}

/** As of the last call. */
export function desktopCwStats(): DesktopCwStats {
  return stats.get();
}

export async function desktopCwSendSeconds(text: CwSendOptions): Promise<number> {
  return (await invoke('cw_send_seconds', { options: forHost(text) })) as number;
}

export async function sendDesktopCw(text: CwSendOptions): Promise<string> {
  const via = (await invoke('cw_send', { options: forHost(text) })) as string;
  sending.last = true;
  return via;
}

export function stopSendingDesktopCw(): void {
  invoke('cw_stop_sending').catch(() => {
    // What goes on sending shows.
  });
}

/** As of the last call. */
export function isSendingDesktopCw(): boolean {
  return sending.get();
}

/** The audio channel keys the radio, so a text goes out through it while it runs. */
function forHost({ text, wpm, spacingWpm, pitchHz, hold, holdLevel = 0, outputDevice }: CwSendOptions): object {
  const link = desktopModemLink();
  const { id: outputId, name: outputName } = (link ? null : outputDevice) ?? { id: '', name: '' };
  const channel = link?.id ?? null;
  return { text, wpm, spacingWpm, pitchHz, hold, holdLevel, channel, outputId, outputName };
}

export function subscribeDesktopCw(handlers: CwHandlers): Unsubscribe {
  if (!isNoting) {
    isNoting = true;
    listen('cw-note', (payload) => noteApp('cw', (payload as { readonly text: string }).text)).catch(() => {});
  }
  const endings = [
    listen('cw-heard', (event) => handlers.heard?.(event as AudioModemEvents['onCwHeard'])),
    listen('cw-send-progress', (event) => handlers.sendProgress?.(event as AudioModemEvents['onCwSendProgress'])),
    listen('cw-send-finished', (event) => {
      sending.last = false;
      handlers.sendFinished?.(event as AudioModemEvents['onCwSendFinished']);
    }),
    listen('cw-stopped', (event) => {
      stats.last = IDLE;
      handlers.stopped?.((event as AudioModemEvents['onCwStopped']).reason);
    }),
  ];
  return () => {
    for (const ending of endings.splice(0)) ending.then((end) => end()).catch(() => {});
  };
}
