import { invoke, listen } from '../../foundation/desktop';
import { uptime } from '../../foundation/time/uptime';
import type { ModuleOptions, SoundDevice, SstvModule, SstvStats } from '../../native/link-modules/api';
import { pictureMaker } from '../../native/picture-maker';
import { desktopModemLink } from './desktop-modem';

const NONE_CHOSEN: SoundDevice = { id: '', name: '' };

let stats: SstvStats = { level: 0 };
let isAskingStats = false;
/** When the recording that plays has begun. */
let playingSince: number | null = null;

/**
 * Pictures as sound on the desktop host. Its commands and events are for the station; in a window only picking and
 * making a picture work.
 */
export const desktopSstv: SstvModule = {
  ...pictureMaker,

  async sstvStart(options) {
    stats = { level: 0 };
    return (await invoke('sstv_start', { options: withDevices(options) })) as string;
  },
  sstvStop: () => invoke('sstv_stop'),
  sstvSetLockedMode: (mode) => order('sstv_lock', { mode }),
  sstvStats() {
    void askStats();
    return stats;
  },
  sstvSetSpeaker: (on, gain, output) => order('sstv_speaker', { on, gain, output }),
  sstvSetSendSpeaker: (on, gain, output) => order('sstv_send_speaker', { on, gain, output }),

  async sstvSaveToPhotos(picture, album, name) {
    await invoke('sstv_save_picture', { picture, album, name });
  },
  async sstvSaveRecording(recording, name) {
    await invoke('sstv_save_recording', { recording, name });
  },
  async sstvPlay(recording) {
    playingSince = null;
    await invoke('sstv_play', { recording });
    playingSince = uptime();
  },
  sstvStopPlaying: () => order('sstv_stop_playing'),
  sstvPlaybackPosition: () => (playingSince === null ? 0 : (uptime() - playingSince) / 1000),

  sstvSendSeconds: async (options) => (await invoke('sstv_send_seconds', { options })) as number,
  sstvSend: async (options) => (await invoke('sstv_send', { options: withDevices(options) })) as string,
  sstvStopSending: () => order('sstv_stop_sending'),
  sstvExportSound: async (options, fileName) => (await invoke('sstv_export', { options, fileName })) as string,

  addListener(name, listener) {
    const ending = listen(name, (payload) => listener(payload as Parameters<typeof listener>[0]));
    return { remove: () => void ending.then((end) => end()) };
  },
};

/** Those of the audio channel while one runs, since it holds the sound card and keys the radio; else the chosen ones. */
function withDevices({ inputDevice = NONE_CHOSEN, outputDevice = NONE_CHOSEN, ...options }: ModuleOptions): object {
  const link = desktopModemLink();
  const devices = link?.options.desktop;
  return {
    ...options,
    channel: link?.id ?? null,
    input: devices ? { id: devices.inputId, name: devices.inputName } : inputDevice,
    output: devices ? { id: devices.outputId, name: devices.outputName } : outputDevice,
  };
}

/** What nobody waits for. A command that fails leaves everything as it was, which shows. */
function order(command: string, args?: Readonly<Record<string, unknown>>): void {
  invoke(command, args).catch(() => {});
}

async function askStats(): Promise<void> {
  if (isAskingStats) return;
  isAskingStats = true;
  try {
    stats = (await invoke('sstv_stats')) as SstvStats;
  } catch {
    // The next call asks again.
  } finally {
    isAskingStats = false;
  }
}
