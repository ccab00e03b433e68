/*
 * Receives pictures from a sound card, sends them as sound, and plays, exports and saves
 * recordings. Incoming samples pass through the sound channels to a listener and are copied to a
 * speaker while the station isn't transmitting. For sending, a transmission is built from the
 * options, the channels name the way out, and the sender gets both. The commands share one
 * listening, one playback and one sender; starting to listen or play ends the earlier one.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises';
import { SSTV_DEFAULT_ALBUM } from '../../features/sstv/sstv-modes';
import { plainFileName } from '../../foundation/plain-file-name';
import { MEMORY_RATE } from '../../modem/sound-memory';
import { KEPT_FILES_ADDRESS, keptFilePath, keptFiles } from '../../native/kept-files/index.node';
import { type Arguments, type CommandGroup, type EmitEvent, forStation } from '../command';
import {
  areOnOneCard,
  deviceOf,
  listenTo,
  listSoundDevices,
  onlyChoice,
  PLAYS_AFTER_MS,
  play,
} from '../sound/sound-card';
import type { SoundChannels } from '../sound/sound-channels';
import { recordedSound, wavFile } from '../sound/sound-recording';
import { DEFAULT_DEVICE } from '../sound/sound-system';
import { type SpeakerChoice, SpeakerCopy, SYSTEM_CHOICE } from '../sound/speaker-copy';
import { type EmitSstv, SstvListener } from '../sound/sstv-listener';
import { SstvSender } from '../sound/sstv-sender';
import { SstvTransmission } from '../sound/sstv-transmission';
import { saveForUser } from '../user-folders';

/**
 * What has to be ended together when listening stops: first the input, then the listener that it
 * feeds.
 */
interface Listening {
  readonly listener: SstvListener;
  readonly endInput: () => Promise<void>;
}

/** For the sound of a picture that is to be saved or shared. The next one takes its place. */
const SOUND_FOLDER = 'sstv-sound';

/** Pictures as sound. While an audio channel runs, they come and go by its sound card, and its radio is keyed for them. */
export function sstvCommands(emitEvent: EmitEvent, channels: SoundChannels): CommandGroup {
  const emit: EmitSstv = emitEvent;
  const speaker = new SpeakerCopy((state, detail) => emit('onSstvSpeaker', { part: 'receive', state, detail }));
  const sender = new SstvSender(emit);
  let listening: Listening | null = null;
  let playing: AbortController | null = null;

  async function listen(options: Arguments): Promise<string> {
    // Only one listening is remembered, so an earlier one has to end here; its input would
    // otherwise run on with nothing left to stop it.
    await endListening();
    const { inputs } = await listSoundDevices();
    const chosen = options.record('input');
    const input = deviceOf(inputs, chosen.text('id'), chosen.text('name'));
    const listener = new SstvListener({
      modes: JSON.parse(options.text('modesJson')),
      lockedMode: options.text('lockedMode'),
      record: options.flag('record'),
      emit,
      onFailure: (error) => void endListening(error),
    });
    const endInput = await listenTo(input, {
      onSound: (samples) => hear(listener, samples),
      onOverrun: () => {},
      onEnd: (error) => void endListening(error),
    });
    listening = { listener, endInput };
    // The callback judges an output: a word says why it must stay silent, null lets it play.
    await speaker.start((output) => {
      // The system's own input is the computer's microphone as a rule, which would hear the speakers.
      if (input === DEFAULT_DEVICE) return 'microphone';
      // Sound played on the card being listened to, or on one that leads to a channel's radio,
      // could go out on the air.
      return areOnOneCard(input, output) || channels.leadsToRadio(output) ? 'refused' : null;
    });
    return options.value('channel') === null ? 'sound-card' : 'audio-channel';
  }

  function hear(listener: SstvListener, samples: Int16Array): void {
    // The listener gets what the channels make of the samples, the speaker the samples as they
    // came.
    listener.hear(channels.heard(samples));
    if (!channels.isTransmitting) speaker.push(samples);
  }

  async function endListening(error: Error | null = null): Promise<void> {
    if (!listening) return;
    const { listener, endInput } = listening;
    // Cleared before the first await, so that a second call returns at once. If the input ends by
    // itself during a requested stop, nothing is ended twice.
    listening = null;
    speaker.stop();
    // The input goes first, so that no more samples reach a listener that is stopping.
    await endInput();
    await listener.stop();
    // Told only when something failed; a stop on request passes no error and stays silent.
    if (error) emit('onSstvStopped', { reason: error.message });
  }

  async function send(options: Arguments): Promise<string> {
    const transmission = new SstvTransmission(options);
    // Comes before the way out is asked for, so a picture that can't be read fails without any
    // output being involved.
    const picture = await transmission.read(await read(options.text('picture')));
    const output = options.record('output');
    const way = await channels.wayOut(options, output.text('id'), output.text('name'));
    await sender.send(transmission, picture, way);
    // Says whether the sound card or the audio channel was taken. How the sending ended is told
    // later by an event.
    return way.name;
  }

  async function playRecording(uri: string): Promise<void> {
    playing?.abort();
    // Kept in a constant of its own as well, because a later call may replace the shared one while
    // the devices are being listed. That call has then aborted this controller, and the signal
    // passed to play below is still the right one.
    const stopping = new AbortController();
    playing = stopping;
    const { outputs } = await listSoundDevices();
    const { id, name } = speaker.choice.output;
    const output = deviceOf(outputs, id, name);
    if (channels.leadsToRadio(onlyChoice(output, outputs))) {
      throw new Error('The radio would transmit it. Choose other speakers in the SSTV settings.');
    }
    const played = play(output, recordedSound(await read(uri)), stopping.signal);
    const told = played.finally(() => emit('onSstvPlayback', { uri }));
    // A playback that fails within this time makes the command fail. One that is still running by
    // then lets the command return, and its end is told by the event.
    await Promise.race([told, sleep(PLAYS_AFTER_MS)]);
    told.catch(() => {});
  }

  return {
    commands: {
      sstv_start: forStation((args) => listen(args.record('options'))),
      sstv_stop: forStation(() => endListening()),
      sstv_lock: forStation((args) => listening?.listener.lock(args.text('mode'))),
      sstv_stats: forStation(() => ({ level: listening?.listener.level ?? 0 })),
      sstv_speaker: forStation((args) => speaker.choose(speakerIn(args))),
      sstv_send_speaker: forStation((args) => sender.speaker.choose(speakerIn(args))),

      sstv_send_seconds: forStation((args) => new SstvTransmission(args.record('options')).seconds),
      sstv_send: forStation((args) => send(args.record('options'))),
      sstv_stop_sending: forStation(() => sender.stop()),
      sstv_export: forStation((args) => exportSound(args.record('options'), args.text('fileName'))),

      sstv_play: forStation((args) => playRecording(args.text('recording'))),
      sstv_stop_playing: forStation(() => playing?.abort()),
      sstv_save_picture: forStation(async (args) => {
        const picture = await read(args.text('picture'));
        await saveForUser('pictures', args.text('album'), `${args.text('name')}.png`, picture);
      }),
      sstv_save_recording: forStation(async (args) => {
        const recording = await read(args.text('recording'));
        await saveForUser('music', SSTV_DEFAULT_ALBUM, `${args.text('name')}.wav`, recording);
      }),
    },
    // Ends the sending, the playback and the listening. Only the last is waited for, and as it
    // gets no error, no event says that listening stopped.
    async stop() {
      sender.stop();
      playing?.abort();
      await endListening();
    },
  };
}

async function exportSound(options: Arguments, fileName: string): Promise<string> {
  const transmission = new SstvTransmission(options);
  const picture = await transmission.read(await read(options.text('picture')));
  const pieces: Uint8Array[] = [];
  for (const { buffer } of transmission.sound(picture, MEMORY_RATE)) {
    // A view of the samples' bytes, not a copy. It spans the whole buffer, so each piece has to
    // fill a buffer of its own.
    pieces.push(new Uint8Array(buffer));
    // Five minutes of sound are much work, and the links go on meanwhile.
    await nextTurn();
  }
  // Earlier sounds are deleted only when the new one is complete, so a picture that can't be read
  // leaves them in place.
  for (const earlier of await keptFiles.list(SOUND_FOLDER)) await keptFiles.delete(`${SOUND_FOLDER}/${earlier}`);
  const path = `${SOUND_FOLDER}/${plainFileName(fileName)}.wav`;
  await keptFiles.write(path, wavFile(pieces, MEMORY_RATE));
  // The address has the form that fileAt takes, so it can be passed back for playing or saving.
  return KEPT_FILES_ADDRESS + path;
}

function speakerIn(args: Arguments): SpeakerChoice {
  // Only a missing output means the system's choice; one that is given needs both id and name.
  const chosen = args.value('output') === undefined ? null : args.record('output');
  const output = chosen ? { id: chosen.text('id'), name: chosen.text('name') } : SYSTEM_CHOICE;
  return { on: args.flag('on'), gain: Number(args.value('gain')), output };
}

function read(address: string): Promise<Uint8Array> {
  return readFile(fileAt(address));
}

/** Where a file lies that the station keeps. */
function fileAt(address: string): string {
  // An address without the prefix is never looked up as a path. It ends in the same error as a
  // file that has been deleted.
  const path = address.startsWith(KEPT_FILES_ADDRESS) ? keptFilePath(address.slice(KEPT_FILES_ADDRESS.length)) : null;
  if (path === null || !existsSync(path)) throw new Error('The file is no longer there.');
  return path;
}
