/*
 * Joins the SSTV receiver and sender to the rest of the station. Both are made once, when the
 * module loads, and each service handed out works on these same two, so windows share one state of
 * listening and sending. Starting to listen takes the settings from the engine's config at that
 * moment. The sound link gets its modes before either of the two is made.
 */
import { backgroundLink } from '../../engine/background/background-link';
import type { Holdings } from '../../engine/holdings';
import { stationPlace } from '../../engine/station-place';
import { isDesktop } from '../../foundation/desktop';
import { isFeatureOn, onFeatureFlagsChange } from '../../foundation/remote/feature-flags';
import { timeOfDay } from '../../foundation/time/timing';
import { isAudioChannelRunning } from '../../links/sound/audio-modem';
import * as sstvSound from '../../links/sound/sstv';
import { Audience } from '../../seam/audience';
import { issOrbit } from '../iss/orbit-store';
import { keepPictureToSend } from './gallery/gallery-files';
import { sstvSpeakerGain } from './speaker/speaker-volume';
import { sstvModesJson } from './sstv-modes';
import { type SstvListenOptions, SstvReceiver } from './sstv-receiver';
import { SstvSender } from './sstv-sender';
import type { SstvPictureOnAir, SstvService } from './sstv-service';

sstvSound.provideSstvModes(sstvModesJson);

/** One per runtime: a station that is started again goes on listening. */
const receiver = new SstvReceiver({
  modem: sstvSound,
  // A function, so the receiver gets the orbit that is known when it asks, and not the one from
  // loading.
  tle: () => issOrbit.orbit.get().tle,
  endService: () => backgroundLink.setServiceReason('sstv', false),
});
const sender = new SstvSender(sstvSound);
const audience = new Audience(() => receiver.stopListening('left the SSTV screen'));

export function isSstvListening(): boolean {
  return receiver.isListening;
}

export function isSstvSending(): boolean {
  return sender.transmission.get().sending !== null;
}

export function endPicture(why: string): void {
  sender.stopSending(why);
}

/** The services for the windows of a station. */
export function sstvServices(engine: Holdings): (gone: AbortSignal) => SstvService {
  // Runs at any change of the flags, so it checks its own one first. It stops listening only; a
  // picture on the air isn't touched.
  const endFollowing = onFeatureFlagsChange(() => {
    if (!isFeatureOn('sstv'))
      engine.detach('sstv.flag', () => receiver.stopListening('the sstv feature flag went off'));
  });
  engine.whileRunning(endFollowing);

  // What all windows have in common. `attend` is missing because it needs the signal of the single
  // window, which is added at the end.
  const common: Omit<SstvService, 'attend'> = {
    receiving: receiver.state,
    transmission: sender.transmission,

    startListening: () => receiver.startListening(listenOptions(engine)),
    stopListening: (reason) => receiver.stopListening(reason),
    setListeningMode: async (mode) => receiver.setListeningMode(mode),
    // Compared with undefined, because false is an order to switch off. A side that isn't named
    // stays as it is.
    async setSpeaker({ heard, sent }, volume, output) {
      if (heard !== undefined) receiver.setListeningSpeaker(heard, volume, output);
      if (sent !== undefined) sstvSound.setSstvSendSpeaker(sent, sstvSpeakerGain(volume), output);
    },
    level: async () => sstvSound.sstvStats()?.level ?? 0,
    setTypedSender: async (text) => receiver.setTypedSender(text),

    loadGallery: async () => receiver.loadSstvGallery(),
    setPictureSender: async (id, text) => receiver.setPictureSender(id, text),
    savePicture: (id) => receiver.savePicture(id),
    deletePicture: (id) => receiver.deletePicture(id),
    playRecording: (id) => receiver.playRecording(id),
    stopPlayback: async () => receiver.stopPlayback(),
    playbackPosition: async () => sstvSound.sstvPlaybackPosition(),
    saveRecording: (id) => receiver.saveRecording(id),

    isAudioChannelRunning: async () => isAudioChannelRunning(),
    // Works out a duration without keeping a file, unlike `send` and `soundFile`, which go through
    // `withPicture`.
    sendSeconds: (picture) => sender.sendSeconds({ ...picture, picture: '' }),
    // The picture is passed as a function, so its file is written only when the sender calls for
    // it.
    send: (picture, png, height, copy) => sender.send(() => withPicture(picture, png), height, copy),
    stopSending: async () => sender.stopSending(),
    forgetOutcome: async () => sender.forgetOutcome(),
    soundFile: (picture, png, name) => sender.soundFile(() => withPicture(picture, png), name),
    saveSoundFile: (uri, name) => sender.saveSoundFile(uri, name),
  };
  return (gone) => ({ ...common, attend: async () => audience.attend(gone) });
}

/**
 * The plain values are fixed when listening starts, so a later change needs a call of its own,
 * such as `setSpeaker`, or a new start.
 */
function listenOptions(engine: Holdings): SstvListenOptions {
  const { config } = engine;
  return {
    lockedMode: config.sstvMode,
    inputDeviceType: config.sstvInputDevice,
    record: config.sstvRecord,
    speaker: config.sstvSpeaker,
    speakerVolume: config.sstvSpeakerVolume,
    ...(isDesktop() && {
      inputDevice: { id: config.sstvDesktopInputId, name: config.sstvDesktopInputName },
      speakerOutput: { id: config.sstvDesktopSpeakerId, name: config.sstvDesktopSpeakerName },
    }),
    // This and `autoSave` are functions and read the engine anew each time, so a change counts
    // while listening goes on.
    here: () => stationPlace(engine),
    autoSave: () => engine.config.sstvAutoSave,
  };
}

/**
 * Keeps the PNG first, and puts what that gives in the place of the picture.
 */
async function withPicture(picture: SstvPictureOnAir, png: Uint8Array) {
  return { ...picture, picture: await keepPictureToSend(png, timeOfDay()) };
}
