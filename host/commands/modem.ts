/*
 * Runs sound-card modems for the station and answers its commands about them. Sound from an input
 * goes through hear to a SoundTnc, whose decoded bytes leave as modem-data events; packets come in
 * through write and are played by playOn. A failed output is remembered across modems in a shared
 * map, and such an output is tried with silence before it gets another packet. A modem passes
 * through start, which puts it into the map and later among the channels, and through end, which
 * may be called from several sides but works once.
 */
import { KissCommand, KissDeframer } from '../../core';
import { asError } from '../../foundation/as-error';
import { bytesToBase64 } from '../../foundation/base64';
import { normalizeCm108Pin, normalizePttMode } from '../../links/sound/audio-channel';
import type { DesktopAudioDevice, DesktopModemStats } from '../../links/sound/desktop-modem';
import type { ModemMode } from '../../modem/tones';
import { type Arguments, type CommandGroup, type EmitEvent, forStation } from '../command';
import { listCm108Devices } from '../sound/cm108';
import { type KeyingChoice, openKeying, type RadioKeying } from '../sound/radio-keying';
import { deviceOf, listenTo, listSoundDevices, play, type SoundPieces, standBy } from '../sound/sound-card';
import { SoundChannels } from '../sound/sound-channels';
import { SoundRecording } from '../sound/sound-recording';
import { SAMPLE_RATE, type StandBy } from '../sound/sound-system';
import { LONGEST_KEYING_MS, SoundTnc } from '../sound/sound-tnc';

interface RunningModem {
  readonly tnc: SoundTnc;
  readonly input: DesktopAudioDevice;
  readonly output: DesktopAudioDevice;
  readonly mode: ModemMode;
  readonly fx25CheckBytes: number;
  readonly keying: RadioKeying;
  readonly player: StandBy;
  /**
   * Replaced once listening has begun, because the modem has to be in the map before that.
   */
  endListening: () => Promise<void>;
  overruns: number;
  /**
   * Set while a recording runs. Calling finish lets record go on and save, whether the sound is
   * full or the modem ends.
   */
  recording: { readonly sound: SoundRecording; readonly finish: () => void } | null;
}

/** What a phone's modem reports besides. */
interface Readings extends DesktopModemStats {
  readonly modemMode: ModemMode;
  readonly framesFx25Corrected: number;
  readonly lastOffsetHz?: number;
  readonly fx25CheckBytes: number;
  readonly pttKind: RadioKeying['kind'];
}

const LONGEST_RECORDING_SECONDS = 300;
/**
 * A fiftieth of a second; a new Int16Array is filled with zeros.
 */
const SILENCE = new Int16Array(SAMPLE_RATE / 50);
/** A packet may wait for it. A device that takes longer would not finish a transmission either. */
const SILENCE_TAKES_MS = 3000;

/** The modem of the computer's sound card. */
export function modemCommands(emit: EmitEvent, recordings: string, channels = new SoundChannels()): CommandGroup {
  const modems = new Map<number, RunningModem>();
  /** By the ids of the outputs that failed, why: until something was played there. */
  const unplayed = new Map<string, Error>();
  /** Each output has its own, so that one that another program has doesn't silence the others. */
  const trials = new Map<string, Promise<void>>();
  // Ids are not used again, so a late command for an ended modem can't reach a newer one. It is
  // also the upper bound when an id is read.
  let lastId = 0;

  function modemOf(args: Arguments): RunningModem {
    const modem = modems.get(args.integer('id', 1, lastId));
    if (!modem) throw new Error('The audio modem is not running.');
    return modem;
  }

  // Opens things in a fixed order: the input on trial, a failed output on trial, the keying, and
  // then the real listening. A failure on the way has to give back what was opened before it.
  async function start(options: Arguments) {
    const desktop = options.record('desktop');
    const devices = await listSoundDevices();
    const input = deviceOf(devices.inputs, desktop.text('inputId'), desktop.text('inputName'));
    const output = deviceOf(devices.outputs, desktop.text('outputId'), desktop.text('outputName'));
    // Whatever is not hf300 counts as vhf1200.
    const mode = options.text('modemMode') === 'hf300' ? 'hf300' : 'vhf1200';
    const fx25CheckBytes = options.integer('fx25CheckBytes', 0, 64);
    const id = ++lastId;
    // A serial port keys the radio for a moment when it is opened: not again and again while another program has the card.
    const endTrial = await listenTo(input, { onSound() {}, onOverrun() {}, onEnd() {} });
    // Most failures are over by then, such as a card that was unplugged: no packet has to wait for that to be found out.
    if (unplayed.has(output.id)) await tryOut(output);
    const keying = await openKeying(keyingOf(options), LONGEST_KEYING_MS, (error) => void end(id, error)).catch(
      async (error: Error) => {
        // Without this the trial would go on holding the input after a start that failed.
        await endTrial();
        throw error;
      },
    );
    const player = standBy(output);
    void player.ready();
    const tnc = new SoundTnc({
      mode,
      maximumEffort: options.flag('maximumEffort'),
      fx25CheckBytes,
      keying,
      isTaken: () => channels.isTaken(output),
      ready: player.ready,
      // Goes through playOn and not straight to play, so that each transmission updates what is
      // known about the output.
      play: (sound, signal) => playOn(output, sound, signal),
      onData: (bytes) => emit('modem-data', { id, data: bytesToBase64(bytes) }),
      note: (text) => emit('modem-note', { text }),
      onFailure: (error) => void end(id, error),
    });
    const modem: RunningModem = {
      tnc,
      input,
      output,
      mode,
      fx25CheckBytes,
      keying,
      player,
      async endListening() {},
      overruns: 0,
      recording: null,
    };
    // Entered before listening begins: end does nothing for an id that is not in the map, so an
    // early failure or a stop of the host would otherwise be lost.
    modems.set(id, modem);
    try {
      modem.endListening = await listenTo(input, {
        onSound: (samples) => hear(modem, samples),
        onOverrun: () => modem.overruns++,
        onEnd: (error) => void end(id, error),
      });
    } catch (error) {
      // The modem is not among the channels yet, so end emits no modem-closed. The caller learns
      // of the failure from the rejection.
      await end(id, null);
      throw error;
    } finally {
      // The trial ends only after the real listening has begun or failed, so the input is not let
      // go in between.
      await endTrial();
    }
    // If end ran while listening was being set up, it called the empty endListening. The real one
    // has to be ended here, or the input would stay open.
    if (!modems.has(id)) {
      // The host is stopping.
      await modem.endListening();
      throw new Error('The audio modem has stopped.');
    }
    // From here on end reports the modem as closed.
    channels.set(id, { tnc, output });
    // A known problem with the output doesn't stop the start: the modem can still hear, and the
    // station is told why it can't send.
    const problem = unplayed.get(output.id)?.message ?? null;
    return { id, modemMode: mode, pttKind: keying.kind, inputName: input.name, outputName: output.name, problem };
  }

  // Plays and keeps the map of failed outputs up to date: a success clears the entry, a failure
  // stores its reason. An aborted play proves nothing about the device, so it leaves the entry as
  // it was.
  async function playOn(output: DesktopAudioDevice, sound: SoundPieces, signal: AbortSignal): Promise<void> {
    try {
      await play(output, sound, signal);
      unplayed.delete(output.id);
    } catch (error) {
      if (!signal.aborted) unplayed.set(output.id, asError(error));
      throw error;
    }
  }

  /**
   * Answers why the output can't be played to; null when it can, as far as is known. One that failed is tried with
   * silence before it gets another packet, which would pass for sent and key the radio for nothing.
   */
  async function write(args: Arguments): Promise<string | null> {
    const { tnc, output } = modemOf(args);
    const bytes = args.bytes('data');
    // The deframer is new for each call and sees just these bytes. Writes that carry nothing but
    // settings need no trial and pass even when the output has failed.
    const hasPacket = new KissDeframer().push(bytes).some(({ command }) => command === KissCommand.DataFrame);
    // No trial while a transmission runs or the channel is taken, since the silence would go to an
    // output that is in use.
    if (hasPacket && unplayed.has(output.id) && !tnc.isTransmitting && !channels.isTaken(output)) {
      await tryOut(output);
      // The trial does not reject; its outcome is read from the map.
      const problem = unplayed.get(output.id);
      if (problem) throw problem;
    }
    // It may have ended meanwhile.
    modemOf(args).tnc.write(bytes);
    // Can still name a problem when the trial was left out, for example for a write with settings
    // only.
    return unplayed.get(output.id)?.message ?? null;
  }

  // Callers that come while a trial runs get the same promise, so an output is not played to twice
  // at once. The entry goes when the trial is over, and the next call tries anew.
  function tryOut(output: DesktopAudioDevice): Promise<void> {
    const trial = trials.get(output.id) ?? playSilence(output).finally(() => trials.delete(output.id));
    trials.set(output.id, trial);
    return trial;
  }

  async function playSilence(output: DesktopAudioDevice): Promise<void> {
    // On a timeout playOn stores no reason, and the old one is dropped below. A slow device thus
    // counts as playable again, while one that fails with an error keeps that error.
    const tooLate = AbortSignal.timeout(SILENCE_TAKES_MS);
    try {
      await playOn(output, [SILENCE], tooLate);
    } catch {
      // Only one that says why is refused its packets.
      if (tooLate.aborted) unplayed.delete(output.id);
    }
  }

  async function end(id: number, error: Error | null): Promise<void> {
    const modem = modems.get(id);
    if (!modem) return;
    // Removed before the first await, so a second call, such as from a failure during the stop,
    // returns at once and modem-closed is not emitted twice.
    modems.delete(id);
    const wasRunning = channels.delete(id);
    // A recording cut short is still saved, with the sound it has so far.
    modem.recording?.finish();
    modem.player.end();
    // The radio first.
    await modem.tnc.stop().catch((failure: Error) => {
      emit('modem-note', { text: `The radio could not be released: ${failure.message}` });
    });
    await modem.endListening();
    // Nobody knows of one that never began.
    if (wasRunning) emit('modem-closed', { id, error: error?.message ?? null });
  }

  async function record(modem: RunningModem, seconds: number): Promise<string> {
    if (modem.recording) throw new Error('A recording is under way.');
    const sound = new SoundRecording(seconds);
    // The function given to Promise runs at once, so the recording is set before anything else can
    // happen and a second request is refused.
    await new Promise<void>((finish) => {
      modem.recording = { sound, finish };
    });
    modem.recording = null;
    return sound.save(recordings);
  }

  return {
    commands: {
      modem_devices: forStation(() => listSoundDevices()),
      modem_ptt_devices: forStation(() => listCm108Devices()),
      modem_start: forStation((args) => start(args.record('options'))),
      modem_stop: forStation((args) => end(args.integer('id', 1, lastId), null)),
      modem_write: forStation(write),
      modem_stats: forStation((args) => readingsOf(modemOf(args))),
      modem_capture: forStation((args) => record(modemOf(args), args.integer('seconds', 1, LONGEST_RECORDING_SECONDS))),
    },
    async stop() {
      await Promise.all([...modems.keys()].map((id) => end(id, null)));
    },
  };
}

function hear(modem: RunningModem, samples: Int16Array): void {
  // push tells when the recording has its full length. The samples go to the receiver as well, so
  // decoding continues during a recording.
  if (modem.recording?.sound.push(samples)) modem.recording.finish();
  modem.tnc.hear(samples);
}

function readingsOf(modem: RunningModem): Readings {
  const { tnc, input, output, mode, fx25CheckBytes, keying, overruns, recording } = modem;
  const { receiver, isTransmitting, burstsSent } = tnc;
  return {
    running: true,
    signalLevel: receiver.level,
    framesDecoded: receiver.framesDecoded,
    fcsErrors: receiver.framesDamaged,
    framesRepaired: receiver.framesRepaired,
    framesFx25Corrected: receiver.framesCorrected,
    channelBusy: receiver.hearsSignal,
    transmitting: isTransmitting,
    burstsSent,
    overruns,
    capturing: recording !== null,
    inputName: input.name,
    outputName: output.name,
    modemMode: mode,
    ...(receiver.lastOffset !== null && { lastOffsetHz: receiver.lastOffset }),
    fx25CheckBytes,
    pttKind: keying.kind,
  };
}

/**
 * Reads just the options that the chosen way of keying needs. The cm108 record in particular is
 * touched in its own case only, because it may be null in the others.
 */
function keyingOf(options: Arguments): KeyingChoice {
  const desktop = options.record('desktop');
  switch (normalizePttMode(desktop.text('pttMode'))) {
    case 'vox':
      return { kind: 'vox' };
    case 'serial':
      return {
        kind: 'serial',
        vendorId: options.integer('pttVendorId', 0, 0xffff),
        productId: options.integer('pttProductId', 0, 0xffff),
        port: desktop.text('pttPort'),
        line: options.flag('pttUseRts') ? 'rts' : 'dtr',
      };
    case 'cm108': {
      const card = options.record('cm108');
      return {
        kind: 'cm108',
        pin: normalizeCm108Pin(card.value('pin')),
        card: {
          vendorId: card.integer('vendorId', 0, 0xffff),
          productId: card.integer('productId', 0, 0xffff),
          path: card.text('path'),
        },
      };
    }
  }
}
