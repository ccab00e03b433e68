import { asError } from '../../foundation/as-error';
import { detached } from '../../foundation/detached';
import type { LatLon } from '../../foundation/great-circle';
import { noteApp } from '../../foundation/logs/app-log';
import { steadyTimeOfDay, timeOfDay } from '../../foundation/time/timing';
import { uptime } from '../../foundation/time/uptime';
import { saveRefusal } from '../../links/save-refusal';
import type * as sstvSound from '../../links/sound/sstv';
import type { SoundDevice, SstvEvents } from '../../native/link-modules/api';
import { Published } from '../../seam/service';
import type { IssTle } from '../iss/orbit';
import type { IssPass } from '../iss/passes/iss-pass';
import { nextIssPasses } from '../iss/passes/pass-search';
import { Comeback } from '../radio/sound/comeback';
import { inputName } from '../radio/sound/input-name';
import { callsignFromCw } from './cw-callsign';
import {
  deletePictureFile,
  readGallery,
  recoverPictures,
  sweepPictureFiles,
  writeGallery,
} from './gallery/gallery-files';
import {
  addPicture,
  asSender,
  photoName,
  pictureFromEvent,
  pictureIdOf,
  prune,
  type SstvPicture,
  updatePicture,
} from './gallery/sstv-gallery';
import { heardCopyNote } from './speaker/speaker-notes';
import { sstvSpeakerGain } from './speaker/speaker-volume';
import { SSTV_DEFAULT_ALBUM } from './sstv-modes';
import { NOTHING_HEARD, PICTURES_UNKEPT, type SstvLive, type SstvState } from './sstv-state';

export interface SstvListenOptions extends sstvSound.SstvListening {
  /** Whether what is heard also plays on the speaker. */
  readonly speaker: boolean;
  readonly speakerVolume: number;
  readonly speakerOutput?: SoundDevice;
  // Asked for each picture, which may come in long after the start.
  readonly here: () => LatLon | null;
  readonly autoSave: () => boolean;
}

interface SstvReceiverDeps {
  readonly modem: Pick<
    typeof sstvSound,
    | 'isSstvAvailable'
    | 'startSstv'
    | 'stopSstv'
    | 'setSstvLockedMode'
    | 'setSstvSpeaker'
    | 'subscribeSstv'
    | 'saveSstvToPhotos'
    | 'saveSstvRecording'
    | 'playSstvRecording'
    | 'stopSstvPlayback'
  >;
  /** The orbit of the ISS, as far as it is known. */
  readonly tle: () => IssTle | null;
  /** The phone's service need no longer run for pictures. */
  readonly endService: () => Promise<unknown>;
}

/** "needs-share": the phone is too old to take the file by itself. */
export type SaveResult = 'saved' | 'needs-share' | 'refused' | 'failed';

const BEFORE_PICTURE_MS = 1_200_000;
/** Morse code that was heard longer before a picture comes from somebody else, such as a repeater. */
const CW_BEFORE_PICTURE_MS = 60_000;
const HOURS_AROUND_PICTURE = 0.75;
const NOTABLE_MISTUNE_HZ = 10;
/** Of a recording whose length the modem doesn't tell. */
const WAV_HEADER_BYTES = 44;
const WAV_BYTES_PER_SECOND = 24_000;

/** Receives pictures and keeps them, from its first use until the process ends. */
export class SstvReceiver {
  readonly state: Published<SstvState>;
  private readonly deps: SstvReceiverDeps;
  private hasGallery = false;
  private isRecovering = false;
  private isFollowing = false;
  private options: SstvListenOptions | null = null;
  private speakerOn = false;
  private cwHeardAt = 0;
  /** The last picture whose sender gave their callsign behind it. */
  private identifiedId: string | null = null;
  /** Counts what is played and stopped. */
  private playbacks = 0;
  /** Also when it begins again by itself, which shows only once it listens. */
  private isBeginning = false;
  /** Why it shall stop as soon as it has started. */
  private stopReason: string | null = null;
  private readonly comeback = new Comeback(() => this.listen());

  constructor(deps: SstvReceiverDeps) {
    this.deps = deps;
    this.state = new Published({ ...NOTHING_HEARD, available: deps.modem.isSstvAvailable() });
  }

  loadSstvGallery(now = steadyTimeOfDay()): void {
    if (this.isRecovering) return;
    const pictures = this.hasGallery ? this.state.get().pictures : readGallery();
    if (!pictures) {
      detached('sstv.recover', this.recoverGallery());
      return;
    }
    this.hasGallery = true;
    this.tidy(pictures, now);
  }

  /** Lets go of the pictures that are past their days or too many, and of files that belong to none. */
  private tidy(pictures: readonly SstvPicture[], now: number): void {
    const { kept, removed } = prune(pictures, now);
    if (removed.length > 0) {
      noteApp('sstv', `cleared ${removed.length} picture${removed.length === 1 ? '' : 's'} past their days`);
      writeGallery(kept);
    }
    detached('sstv.sweep', sweepPictureFiles(kept, now));
    this.change({ pictures: kept });
  }

  /** No file is swept away before the list has its pictures again. */
  private async recoverGallery(): Promise<void> {
    this.isRecovering = true;
    try {
      const found = await recoverPictures();
      if (found.length > 0)
        noteApp('sstv', `the list of pictures was lost; found ${found.length} again by their files`);
      // What has come in meanwhile is known better than by its file.
      this.setPictures([...found, ...this.state.get().pictures].reduce<readonly SstvPicture[]>(addPicture, []));
      this.hasGallery = true;
    } finally {
      this.isRecovering = false;
    }
  }

  // Listening

  /** Also while lost sound is awaited: who starts the station anew ends that as well. */
  get isListening(): boolean {
    return this.state.get().listening || this.comeback.isAwaited;
  }

  async startListening(options: SstvListenOptions): Promise<void> {
    const { available, listening, starting } = this.state.get();
    if (!available || listening || starting) return;
    if (!this.hasGallery) this.loadSstvGallery();
    this.options = options;
    this.stopReason = null;
    this.change({ starting: true, problem: null });
    this.follow();
    const { speaker, speakerVolume, speakerOutput } = options;
    this.speakerOn = speaker;
    this.deps.modem.setSstvSpeaker(speaker, sstvSpeakerGain(speakerVolume), speakerOutput);
    await this.listen();
  }

  /** Answers whether it listens. */
  private async listen(): Promise<boolean> {
    const { options } = this;
    if (this.isBeginning || !options) return false;
    this.isBeginning = true;
    try {
      const source = await this.deps.modem.startSstv(options);
      this.comeback.end();
      noteApp('sstv', listeningNote(source, options));
      this.change({ listening: true, starting: false, problem: null, source, heard: '' });
    } catch (error) {
      const problem = asError(error).message;
      if (problem !== this.state.get().problem) noteApp('sstv', `could not start listening: ${problem}`);
      this.change({ starting: false, problem });
    }
    this.isBeginning = false;
    if (this.stopReason !== null) await this.stopListening(this.stopReason);
    return this.state.get().listening;
  }

  async stopListening(reason: string): Promise<void> {
    this.comeback.end();
    // Whoever has left by then doesn't expect the microphone to open behind them.
    if (this.isBeginning) this.stopReason = reason;
    if (!this.state.get().listening) return;
    noteApp('sstv', `stopped listening: ${reason}`);
    this.change({ listening: false, source: '', heard: '' });
    await this.deps.modem.stopSstv().catch(() => undefined);
    // The picture that was coming in has been filed, still with its sender.
    this.change({ typedSender: null });
    await this.deps.endService();
  }

  /** An empty one leaves the mode to the decoder. */
  setListeningMode(mode: string): void {
    if (this.state.get().listening) noteApp('sstv', `mode set to ${mode || 'Auto'}`);
    if (this.options) this.options = { ...this.options, lockedMode: mode };
    this.deps.modem.setSstvLockedMode(mode);
  }

  setListeningSpeaker(on: boolean, volume: number, output?: SoundDevice): void {
    if (this.state.get().listening && on !== this.speakerOn) {
      noteApp('sstv', on ? `speaker copy switched on at ${volume}%` : 'speaker copy switched off');
    }
    this.speakerOn = on;
    this.deps.modem.setSstvSpeaker(on, sstvSpeakerGain(volume), output);
  }

  setTypedSender(text: string): void {
    this.change({ typedSender: text.trim() === '' ? null : text.toUpperCase() });
  }

  // The gallery

  async savePicture(id: string): Promise<SaveResult> {
    const picture = this.picture(id);
    if (!picture) return 'failed';
    try {
      await this.deps.modem.saveSstvToPhotos(picture.uri, SSTV_DEFAULT_ALBUM, photoName(picture));
    } catch (error) {
      const refusal = saveRefusal(error);
      if (refusal === 'old-system') return 'needs-share';
      noteApp('sstv', `picture not saved: ${refusal ? 'adding to Photos is not allowed' : asError(error).message}`);
      return refusal ?? 'failed';
    }
    noteApp('sstv', `picture saved to the album "${SSTV_DEFAULT_ALBUM}"`);
    this.changePicture(id, (saved) => ({ ...saved, savedAt: timeOfDay(), album: SSTV_DEFAULT_ALBUM }));
    return 'saved';
  }

  setPictureSender(id: string, text: string): void {
    const sender = asSender(text);
    this.changePicture(id, ({ sender: _, senderFromCw: __, ...picture }) => ({
      ...picture,
      ...(sender && { sender }),
    }));
  }

  async deletePicture(id: string): Promise<void> {
    const picture = this.picture(id);
    if (!picture) return;
    if (this.state.get().playing === id) this.stopPlayback();
    this.setPictures(this.state.get().pictures.filter((other) => other.id !== id));
    await deletePictureFile(picture);
  }

  // The sound of its pictures

  /** False when there is none, or it can't be played. */
  async playRecording(id: string): Promise<boolean> {
    const recording = this.picture(id)?.recording;
    if (!recording) return false;
    this.follow();
    const playback = ++this.playbacks;
    this.change({ playing: id });
    try {
      await this.deps.modem.playSstvRecording(recording);
      return true;
    } catch (error) {
      // Stopped before it could be heard, or followed by another one.
      if (playback !== this.playbacks) return true;
      noteApp('sstv', `recording not played: ${asError(error).message}`);
      this.change({ playing: null });
      return false;
    }
  }

  stopPlayback(): void {
    if (this.state.get().playing === null) return;
    this.playbacks++;
    this.deps.modem.stopSstvPlayback();
    this.change({ playing: null });
  }

  async saveRecording(id: string): Promise<Exclude<SaveResult, 'refused'>> {
    const picture = this.picture(id);
    if (!picture?.recording) return 'failed';
    const result = await saveSound(this.deps.modem, picture.recording, photoName(picture), 'recording');
    if (result === 'saved') this.changePicture(id, (saved) => ({ ...saved, recordingSavedAt: timeOfDay() }));
    return result;
  }

  // What the modem tells

  private follow(): void {
    if (this.isFollowing) return;
    this.isFollowing = true;
    this.deps.modem.subscribeSstv({
      started: (event) => this.begin(event),
      progress: ({ linesDone, preview }) => this.changeLive((live) => ({ ...live, linesDone, preview })),
      finished: (event) => detached('sstv.received', this.receive(event)),
      identified: (event) => this.identify(event),
      recorded: (event) => this.keepRecording(event),
      playbackEnded: (uri) => this.endPlayback(uri),
      stopped: (reason) => this.endByItself(reason),
      speaker: (event) => this.noteSpeaker(event),
    });
  }

  private begin({ mode, fromVis, height, picture = '', mistuneHz = 0 }: SstvEvents['onSstvStarted']): void {
    const mistune = Math.round(mistuneHz);
    const off = Math.abs(mistune);
    const tuning = off < NOTABLE_MISTUNE_HZ ? '' : `, tuned ${off} Hz ${mistune > 0 ? 'high' : 'low'}, corrected`;
    const how = fromVis ? 'from its header' : 'joined late, from its sync pulses';
    noteApp('sstv', `picture started: ${mode}, ${how}${tuning}`);
    const heard = uptime() - this.cwHeardAt < CW_BEFORE_PICTURE_MS && this.state.get().heard;
    const live: SstvLive = {
      ...{ mode, fromVis, height, linesDone: 0 },
      ...(picture && { id: pictureIdOf(picture) }),
      ...(heard && { cw: heard }),
    };
    this.change({ live, heard: '' });
  }

  /** Files the picture in one go: the Morse code behind it may follow at once and has to find it. */
  private async receive(event: SstvEvents['onSstvFinished']): Promise<void> {
    const { live, typedSender, pictures } = this.state.get();
    this.change({ live: null });
    const { mode, finish, linesDone, height, slantPpm } = event;
    const lines = `${linesDone} of ${height} lines`;
    const summary = `${finish.replace('_', ' ')}, ${lines}, slant ${Math.round(slantPpm)} ppm`;
    const kept = pictureFromEvent(event, this.passesAround(event.startedAt));
    if (!kept) {
      noteApp('sstv', `picture dropped as too short (${mode}, ${summary})`);
      return;
    }
    const cw = live?.cw;
    const typed = typedSender === null ? undefined : asSender(typedSender);
    const read = typedSender === null && cw ? callsignFromCw(cw) : undefined;
    const picture: SstvPicture = {
      ...kept,
      ...(typed && { sender: typed }),
      ...(read && { sender: read, senderFromCw: true }),
      ...(cw && { cwBefore: cw }),
    };
    noteApp('sstv', `picture received: ${mode}, ${summary}${picture.iss ? ', during an ISS pass' : ''}`);
    this.setPictures(addPicture(pictures, picture));
    // Nobody may open the gallery for weeks.
    if (this.hasGallery) this.tidy(this.state.get().pictures, Math.min(event.finishedAt, steadyTimeOfDay()));
    if (finish === 'complete' && this.options?.autoSave()) await this.savePicture(picture.id);
  }

  private passesAround(startedAt: number): readonly IssPass[] {
    const tle = this.deps.tle();
    const here = this.options?.here();
    if (!tle || !here) return [];
    return nextIssPasses(tle, here, startedAt - BEFORE_PICTURE_MS, HOURS_AROUND_PICTURE, 0);
  }

  private identify({ text, final, after, picture, pitchHz, wpm }: SstvEvents['onSstvId']): void {
    if (final && text !== '') {
      const call = callsignFromCw(text);
      const sender = call ? `sender ${call}` : 'no callsign in it';
      const sound = `${Math.round(pitchHz)} Hz, ${Math.round(wpm)} WPM`;
      noteApp('sstv', `CW ${after ? 'after' : 'before'} the picture: "${text}" (${sound}), ${sender}`);
    }
    if (picture === '') {
      this.cwHeardAt = uptime();
      this.change({ heard: text });
      return;
    }
    const id = pictureIdOf(picture);
    if (!after) {
      this.changeLive((live) => (live.id === id ? { ...live, cw: text } : live));
      return;
    }
    // Repeaters like to give theirs as soon as the sender has finished.
    const isIdentified = this.identifiedId === id;
    this.changePicture(id, (filed) => (isIdentified ? { ...filed, cwAfter: text } : identified(filed, text)));
    if (final && callsignFromCw(text)) this.identifiedId = id;
  }

  private keepRecording({ picture, recording, bytes, seconds }: SstvEvents['onSstvRecording']): void {
    const id = pictureIdOf(picture);
    if (!this.picture(id)) return;
    noteApp('sstv', `recording kept, ${(bytes / 1_000_000).toFixed(1)} MB`);
    const recordingSeconds = seconds ?? Math.max(0, bytes - WAV_HEADER_BYTES) / WAV_BYTES_PER_SECOND;
    this.changePicture(id, (filed) => ({ ...filed, recording, recordingSeconds }));
  }

  private endPlayback(uri: string): void {
    const { playing } = this.state.get();
    if (playing !== null && this.picture(playing)?.recording === uri) this.change({ playing: null });
  }

  private endByItself(reason: string): void {
    noteApp('sstv', `stopped listening: ${reason}`);
    const { listening, source } = this.state.get();
    // Somebody may have stopped it just before.
    if (listening && !reason.startsWith(PICTURES_UNKEPT)) this.comeback.waitFor(source);
    this.change({ listening: false, source: '', live: null, problem: reason });
    detached('sstv.serviceReason', this.deps.endService());
  }

  private noteSpeaker(event: SstvEvents['onSstvSpeaker']): void {
    if (event.part === 'send') return;
    this.change({ speaker: event.state });
    const note = heardCopyNote(event);
    if (note) noteApp('sstv', note);
  }

  // Its state

  private picture(id: string): SstvPicture | undefined {
    return this.state.get().pictures.find((picture) => picture.id === id);
  }

  private changePicture(id: string, change: (picture: SstvPicture) => SstvPicture): void {
    if (this.picture(id)) this.setPictures(updatePicture(this.state.get().pictures, id, change));
  }

  private setPictures(pictures: readonly SstvPicture[]): void {
    writeGallery(pictures);
    this.change({ pictures });
  }

  private changeLive(change: (live: SstvLive) => SstvLive): void {
    const { live } = this.state.get();
    if (live) this.change({ live: change(live) });
  }

  private change(change: Partial<SstvState>): void {
    this.state.update((state) => ({ ...state, ...change }));
  }
}

/** With the Morse code that followed the picture. A sender that somebody typed stays. */
function identified(picture: SstvPicture, text: string): SstvPicture {
  const { cwBefore, sender, senderFromCw } = picture;
  // The sender's own comes behind the picture, and what was heard before may have been somebody else's.
  const read = callsignFromCw([text, cwBefore].filter(Boolean).join(' '));
  const isFree = sender === undefined || senderFromCw === true;
  return { ...picture, cwAfter: text, ...(read && isFree && { sender: read, senderFromCw: true }) };
}

function listeningNote(source: string, options: SstvListenOptions): string {
  const { lockedMode, record, speaker, speakerVolume } = options;
  const copy = speaker ? `, speaker copy on at ${speakerVolume}%` : '';
  return `listening on ${inputName(source, options)}, mode ${lockedMode || 'Auto'}, recording ${record ? 'on' : 'off'}${copy}`;
}

/** Hands a sound file to the phone's shared storage, or to the user's music on a computer. */
export async function saveSound(
  modem: Pick<typeof sstvSound, 'saveSstvRecording'>,
  uri: string,
  name: string,
  what: 'recording' | 'picture sound',
): Promise<Exclude<SaveResult, 'refused'>> {
  try {
    await modem.saveSstvRecording(uri, name);
    noteApp('sstv', `${what} saved to the phone`);
    return 'saved';
  } catch (error) {
    if (saveRefusal(error) === 'old-system') return 'needs-share';
    noteApp('sstv', `${what} not saved: ${asError(error).message}`);
    return 'failed';
  }
}
