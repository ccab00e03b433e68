import type { DesktopAudioDevice } from '../../links/sound/desktop-modem';
import type { Arguments } from '../command';
import { areOnOneCard, deviceOf, listSoundDevices, play, type SoundPieces } from './sound-card';
import type { SoundTnc } from './sound-tnc';

/** How a picture or a text reaches a radio. */
export interface WayOut {
  /** As the bridge to a phone's modem calls it, too. */
  readonly name: 'audio-channel' | 'sound-card';
  readonly output: DesktopAudioDevice;
  /** Completes when the last sample is out. */
  readonly send: (sound: SoundPieces, seconds: number, signal: AbortSignal) => Promise<void>;
}

interface SoundChannel {
  readonly tnc: SoundTnc;
  readonly output: DesktopAudioDevice;
}

/** The audio channels on the air by the ids of their modems, for whatever else is sent through their radios. */
export class SoundChannels extends Map<number, SoundChannel> {
  /** The sound cards that send something without a channel. */
  private readonly playing = new Set<DesktopAudioDevice>();

  get isTransmitting(): boolean {
    return this.playing.size > 0 || [...this.values()].some(({ tnc }) => tnc.isTransmitting);
  }

  /** Whether a radio would hear what is played there, and on VOX transmit it. */
  leadsToRadio(device: DesktopAudioDevice): boolean {
    return [...this.values()].some(({ output }) => isOnCardOf(output, device));
  }

  /** Whether something without a channel is sent there: most systems would mix the two, and nobody could read either. */
  isTaken(output: DesktopAudioDevice): boolean {
    return [...this.playing].some((other) => isOnCardOf(other, output));
  }

  /** While the station itself transmits its radio hears nothing, though many cables lead the sound back. */
  heard(samples: Int16Array): Int16Array {
    return this.isTransmitting ? new Int16Array(samples.length) : samples;
  }

  /** Through the audio channel that the options name, which keys its radio, or else just to a sound card. */
  async wayOut(options: Arguments, id: string, name: string): Promise<WayOut> {
    const channel = options.value('channel') === null ? null : this.get(options.integer('channel', 1, 1e9));
    if (channel === undefined) throw new Error('The audio channel is not running.');
    const output = deviceOf((await listSoundDevices()).outputs, id, name);
    if (channel) {
      return { name: 'audio-channel', output, send: (...transmission) => channel.tnc.sendSound(...transmission) };
    }
    return { name: 'sound-card', output, send: (sound, _, signal) => this.playOn(output, sound, signal) };
  }

  private async playOn(output: DesktopAudioDevice, sound: SoundPieces, signal: AbortSignal): Promise<void> {
    if (this.isTaken(output)) throw new Error('The sound device is sending something else.');
    this.playing.add(output);
    try {
      await play(output, sound, signal);
    } finally {
      this.playing.delete(output);
    }
  }
}

function isOnCardOf(one: DesktopAudioDevice, other: DesktopAudioDevice): boolean {
  return one.id === other.id || areOnOneCard(one, other);
}
