import { asError } from '../../foundation/as-error';
import { noteApp } from '../../foundation/logs/app-log';
import type * as sstvSound from '../../links/sound/sstv';
import type { SstvSendOptions } from '../../links/sound/sstv';
import type { SoundDevice, SstvEvents } from '../../native/link-modules/api';
import { Published } from '../../seam/service';
import { sentCopyNote } from './speaker/speaker-notes';
import { sstvSpeakerGain } from './speaker/speaker-volume';
import { saveSound } from './sstv-receiver';
import { NOTHING_SENT, type SstvTransmission } from './sstv-state';

/** Keeps the picture where the modem finds it, which may fail like everything else about a transmission. */
type Preparing = () => Promise<SstvSendOptions>;

/** Whether and how what is sent also plays on the speaker. */
export interface SpeakerCopy {
  readonly on: boolean;
  readonly volume: number;
  readonly output?: SoundDevice;
}

type Modem = Pick<
  typeof sstvSound,
  | 'sendSstv'
  | 'stopSendingSstv'
  | 'sstvSendSeconds'
  | 'exportSstvSound'
  | 'saveSstvRecording'
  | 'setSstvSendSpeaker'
  | 'subscribeSstv'
>;

/** Sends one picture at a time, or turns it into a sound file. */
export class SstvSender {
  readonly transmission = new Published(NOTHING_SENT);
  private readonly modem: Modem;
  private isFollowing = false;
  private isStarting = false;
  /** Why it shall stop as soon as it has started. */
  private stopReason: string | null = null;

  constructor(modem: Modem) {
    this.modem = modem;
  }

  async send(prepare: Preparing, height: number, copy?: SpeakerCopy): Promise<void> {
    if (this.isStarting || this.transmission.get().sending) return;
    this.isStarting = true;
    this.stopReason = null;
    this.follow();
    this.change({ problem: null, last: null, speaker: 'off' });
    if (copy) this.modem.setSstvSendSpeaker(copy.on, sstvSpeakerGain(copy.volume), copy.output);
    try {
      const options = await prepare();
      const { mode } = options;
      const via = await this.modem.sendSstv(options);
      const seconds = Math.round(await this.sendSeconds(options));
      const output = via === 'audio-channel' ? 'the audio channel' : "the phone's output";
      const speaker = copy?.on ? `, speaker copy on at ${copy.volume}%` : '';
      const id = options.cwId === '' ? 'off' : 'on';
      noteApp('sstv', `sending ${mode} through ${output}, ${seconds} s, CW ID ${id}${speaker}`);
      // A short picture may be out by now.
      if (!this.transmission.get().last) {
        this.change({ sending: { via, mode, linesSent: 0, height, part: 'picture' } });
      }
      if (this.stopReason !== null) this.stopSending(this.stopReason);
    } catch (error) {
      this.fail('could not send', error);
    } finally {
      this.isStarting = false;
    }
  }

  /** How it ended tells the transmission. */
  stopSending(why = 'by the operator'): void {
    if (this.isStarting) this.stopReason = why;
    if (!this.transmission.get().sending) return;
    noteApp('sstv', `sending stopped ${why}`);
    this.modem.stopSendingSstv();
  }

  /** 0 where that can't be told. */
  async sendSeconds(options: SstvSendOptions): Promise<number> {
    try {
      return await this.modem.sstvSendSeconds(options);
    } catch {
      return 0;
    }
  }

  /** The address of a file with the sound of the whole transmission; null when it could not be made. */
  async soundFile(prepare: Preparing, name: string): Promise<string | null> {
    try {
      return await this.modem.exportSstvSound(await prepare(), name);
    } catch (error) {
      this.fail('sound not made', error);
      return null;
    }
  }

  saveSoundFile(uri: string, name: string) {
    return saveSound(this.modem, uri, name, 'picture sound');
  }

  /** Another picture is to be sent: how the last one ended has been seen. */
  forgetOutcome(): void {
    this.change({ last: null, problem: null });
  }

  private follow(): void {
    if (this.isFollowing) return;
    this.isFollowing = true;
    this.modem.subscribeSstv({
      sendProgress: (progress) =>
        this.transmission.update(({ sending, ...state }) => ({
          ...state,
          sending: sending && { ...sending, ...progress },
        })),
      sendFinished: (event) => this.finish(event),
      speaker: (event) => this.noteSpeaker(event),
    });
  }

  private finish(event: SstvEvents['onSstvSendFinished']): void {
    const { result, mode, linesSent, height, reason } = event;
    noteApp('sstv', `sending ${result}: ${mode}, ${linesSent} of ${height} lines${reason ? `, ${reason}` : ''}`);
    this.change({ sending: null, last: event, problem: result === 'failed' ? (reason ?? null) : null });
  }

  private noteSpeaker(event: SstvEvents['onSstvSpeaker']): void {
    if (event.part !== 'send' || event.state === 'off' || event.state === 'starting') return;
    this.change({ speaker: event.state });
    const note = sentCopyNote(event);
    if (note) noteApp('sstv', note);
  }

  private fail(what: string, error: unknown): void {
    const problem = asError(error).message;
    noteApp('sstv', `${what}: ${problem}`);
    this.change({ problem });
  }

  private change(change: Partial<SstvTransmission>): void {
    this.transmission.update((transmission) => ({ ...transmission, ...change }));
  }
}
