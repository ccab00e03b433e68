import { ReadableStream, type ReadableStreamDefaultController } from 'node:stream/web';
import type { DesktopAudioDevice } from '../../links/sound/desktop-modem';
import type { SstvEvents } from '../../native/link-modules/api';
import { deviceOf, listSoundDevices, onlyChoice, play } from './sound-card';
import { SAMPLE_RATE } from './sound-system';

type SpeakerState = SstvEvents['onSstvSpeaker']['state'];

export interface SpeakerChoice {
  readonly on: boolean;
  /** From 0 to 1. */
  readonly gain: number;
  readonly output: DesktopAudioDevice;
}

export const SYSTEM_CHOICE: DesktopAudioDevice = { id: '', name: '' };

interface PlayedSound {
  readonly controller: ReadableStreamDefaultController<Int16Array>;
  readonly ending: AbortController;
}

/** A speaker whose clock runs slower than the radio's sound card may lag behind by so much; then some is left out. */
const MOST_WAITING = 2 * SAMPLE_RATE;

/** Plays on the speakers what is heard from a radio, or sent to one. */
export class SpeakerCopy {
  choice: SpeakerChoice = { on: false, gain: 1, output: SYSTEM_CHOICE };
  private readonly tell: (state: SpeakerState, detail: string) => void;
  private obstacleTo: ((output: DesktopAudioDevice) => SpeakerState | null) | null = null;
  private played: PlayedSound | null = null;
  private attempts = 0;

  /** `tell` learns what became of it, with the output's name or what went wrong. */
  constructor(tell: (state: SpeakerState, detail: string) => void) {
    this.tell = tell;
  }

  /** Takes effect at once, also while something plays. */
  choose(choice: SpeakerChoice): void {
    const isOther = choice.on !== this.choice.on || choice.output.id !== this.choice.output.id;
    this.choice = choice;
    if (!this.obstacleTo || !isOther) return;
    this.played?.ending.abort();
    this.played = null;
    void this.open();
  }

  /** There will be sound. `obstacleTo` tells why an output can't be used for it. */
  async start(obstacleTo: (output: DesktopAudioDevice) => SpeakerState | null): Promise<void> {
    this.obstacleTo = obstacleTo;
    await this.open();
  }

  push(samples: Int16Array): void {
    const { played, choice } = this;
    if (!played || (played.controller.desiredSize ?? 0) <= 0) return;
    played.controller.enqueue(samples.map((sample) => sample * choice.gain));
  }

  /** What has been pushed is played to its end. */
  stop(): void {
    this.obstacleTo = null;
    try {
      this.played?.controller.close();
    } catch {
      // The player has ended by itself.
    }
    this.played = null;
  }

  private async open(): Promise<void> {
    const { on, output: chosen } = this.choice;
    const attempt = ++this.attempts;
    if (!on) {
      this.tell('off', '');
      return;
    }
    try {
      const { outputs } = await listSoundDevices();
      const output = deviceOf(outputs, chosen.id, chosen.name);
      // It may have been switched off, or to another output, meanwhile.
      if (!this.obstacleTo || attempt !== this.attempts) return;
      const obstacle = this.obstacleTo(onlyChoice(output, outputs));
      if (obstacle) this.tell(obstacle, onlyChoice(output, outputs).name);
      else void this.playOn(output);
    } catch (error) {
      this.tell('failed', (error as Error).message);
    }
  }

  private async playOn(output: DesktopAudioDevice): Promise<void> {
    const ending = new AbortController();
    const keep = (controller: PlayedSound['controller']) => {
      this.played = { controller, ending };
    };
    const size = (samples: Int16Array | undefined) => samples?.length ?? 0;
    const sound = new ReadableStream<Int16Array>({ start: keep }, { highWaterMark: MOST_WAITING, size });
    this.tell('playing', output.name);
    try {
      await play(output, sound, ending.signal);
    } catch (error) {
      if (ending.signal.aborted) return;
      if (this.played?.ending === ending) this.played = null;
      this.tell('failed', (error as Error).message);
    }
  }
}
