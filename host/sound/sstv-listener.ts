import { PICTURES_UNKEPT } from '../../features/sstv/sstv-state';
import { timeOfDay } from '../../foundation/time/timing';
import { uptime } from '../../foundation/time/uptime';
import { fromPcm } from '../../modem/pcm';
import { MEMORY_RATE } from '../../modem/sound-memory';
import type { RgbPicture } from '../../modem/sstv-colour';
import { type FinishedPicture, SstvDecoder, type StartedPicture } from '../../modem/sstv-decoder';
import type { SstvMode } from '../../modem/sstv-mode';
import { KEPT_FILES_ADDRESS, keptFiles } from '../../native/kept-files/index.node';
import type { SstvEvents } from '../../native/link-modules/api';
import { PictureIds } from './picture-ids';
import { encodePng } from './png';
import { wavFile } from './sound-recording';
import { SAMPLE_RATE } from './sound-system';

export type EmitSstv = <Name extends keyof SstvEvents>(name: Name, event: SstvEvents[Name]) => void;

interface SstvListenerOptions {
  readonly modes: readonly SstvMode[];
  readonly lockedMode: string;
  /** Keep the sound of each picture as well. */
  readonly record: boolean;
  readonly emit: EmitSstv;
  /** Pictures can't be kept any more. */
  readonly onFailure: (error: Error) => void;
}

/** Where the station looks for them. */
const FOLDER = 'sstv';
/** What a picture looks like so far, for the windows. It stays when that is over: a slow one may still load it. */
const LIVE_FILE = 'sstv-live/picture.png';
const LEAST_LINES = 16;
const PREVIEW_EVERY_MS = 500;

/** Pictures out of what a sound card hears, as files. */
export class SstvListener {
  private readonly options: SstvListenerOptions;
  private readonly decoder: SstvDecoder;
  private readonly ids: PictureIds;
  /** The name of the picture under way, without an ending. It begins with the time, by which unfinished files are known. */
  private name = '';
  private startedAt = 0;
  private previewedAt = 0;
  private isPreviewing = false;
  /** Files take a moment to write, and what is told of them keeps its order. */
  private telling: Promise<void> = Promise.resolve();

  constructor(options: SstvListenerOptions) {
    const { modes, lockedMode } = options;
    this.options = options;
    this.decoder = new SstvDecoder({
      modes,
      sampleRate: SAMPLE_RATE,
      onStart: (picture) => this.start(picture),
      onLines: (lines, picture) => this.preview(lines, picture),
      onFinish: (picture) => this.finish(picture),
    });
    this.decoder.lock(lockedMode);
    this.ids = new PictureIds((id) => this.tell(async () => options.emit('onSstvId', id)));
  }

  get level(): number {
    return this.decoder.level;
  }

  hear(samples: Int16Array): void {
    const sound = fromPcm(samples);
    this.decoder.push(sound);
    this.ids.push(sound);
  }

  lock(mode: string): void {
    this.decoder.lock(mode);
  }

  /** Completes when the picture that was under way is kept. */
  async stop(): Promise<void> {
    this.decoder.stop();
    this.ids.end();
    await this.telling;
    await keptFiles.delete(LIVE_FILE);
  }

  private start({ mode, fromVis, mistuneHz, secondsAgo }: StartedPicture): void {
    this.startedAt = Math.round(timeOfDay() - secondsAgo * 1000);
    this.name = `${timeOfDay()}-${mode.name.toLowerCase().replaceAll(' ', '-')}`;
    const picture = addressOf(`${this.name}.png`);
    const event = { mode: mode.name, fromVis, height: mode.height, picture, mistuneHz };
    void this.tell(async () => this.options.emit('onSstvStarted', event));
    this.ids.pictureBegan(picture, this.ids.now - secondsAgo);
  }

  private preview(linesDone: number, picture: RgbPicture): void {
    if (this.isPreviewing || uptime() - this.previewedAt < PREVIEW_EVERY_MS) return;
    this.isPreviewing = true;
    this.previewedAt = uptime();
    const { name } = this;
    const encoding = encodePng(picture);
    void this.tell(async () => {
      await keptFiles.write(LIVE_FILE, await encoding);
      // Windows would show a picture of the same address from memory.
      const preview = `${KEPT_FILES_ADDRESS}${LIVE_FILE}?${name}=${linesDone}`;
      this.options.emit('onSstvProgress', { linesDone, preview });
    }).finally(() => {
      this.isPreviewing = false;
    });
  }

  private finish(picture: FinishedPicture): void {
    const { name, startedAt } = this;
    const finishedAt = Math.round(timeOfDay() - picture.endedSecondsAgo * 1000);
    const { mode, lines: linesDone, finish, fromVis, slantPpm, pixels, sound } = picture;
    const { width, height } = mode;
    const isKept = linesDone >= LEAST_LINES;
    const uri = isKept ? addressOf(`${name}.png`) : '';
    void this.tell(async () => {
      if (isKept) await keep(`${name}.png`, await encodePng({ width, height: linesDone, pixels }));
      const times = { startedAt, finishedAt };
      const { emit, record } = this.options;
      emit('onSstvFinished', { uri, mode: mode.name, width, linesDone, height, finish, fromVis, slantPpm, ...times });
      if (!isKept || !record) return;
      const file = wavFile([new Uint8Array(sound.buffer)], MEMORY_RATE);
      await keep(`${name}.wav`, file);
      const recording = addressOf(`${name}.wav`);
      emit('onSstvRecording', { picture: uri, recording, bytes: file.length, seconds: sound.length / MEMORY_RATE });
    });
    this.ids.pictureEnded(uri, this.ids.now - picture.endedSecondsAgo);
  }

  private tell(what: () => Promise<void>): Promise<void> {
    this.telling = this.telling.then(what).catch(({ message }: Error) => {
      this.options.onFailure(new Error(`${PICTURES_UNKEPT}: ${message}`));
    });
    return this.telling;
  }
}

function addressOf(name: string): string {
  return `${KEPT_FILES_ADDRESS}${FOLDER}/${name}`;
}

async function keep(name: string, bytes: Uint8Array): Promise<void> {
  await keptFiles.write(`${FOLDER}/${name}`, bytes);
}
