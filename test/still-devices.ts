/*
 * Answers for the station's services with fixed values, so that screens can be rendered without
 * hardware or an engine. State sits in `Published` values that the operations here leave
 * untouched: a call completes, but nothing on the screen follows from it. `satisfies` checks each
 * literal against its interface, and the cast then gives it that wider type; `location` offers
 * `place` alone. The object is shared by all who import it in the same module instance, so a test
 * that sets a value must put it back.
 */
import type { LinkDevices } from '../engine/links/link-devices';
import type { SoundModem } from '../engine/links/sound-modem';
import type { MapRegions } from '../features/basemap/region-store';
import { CW_SILENCE, type CwService } from '../features/cw/cw-service';
import type { GpsService } from '../features/location/gps/station-gps';
import type { LocationService } from '../features/location/location-service';
import type { RadioControl } from '../features/radio/radio-control';
import type { RadioFilesService } from '../features/radio-files/transfers/radio-files-service';
import type { SstvService } from '../features/sstv/sstv-service';
import { NOTHING_HEARD, NOTHING_SENT } from '../features/sstv/sstv-state';
import type { UpdatesService } from '../features/updates/station-updates';
import type { WinlinkRun, WinlinkService } from '../features/winlink/winlink-service';
import { stats } from '../links/sound/audio-modem';
import { Published } from '../seam/service';

/** The services of a machine on which nothing hangs: no devices, no modem, no radio that could be controlled. */
export const stillDevices = {
  linkDevices: {
    pairing: new Published(false),
    usbDevices: async () => [],
    // Permission is granted although the list of devices is empty, so a test that supplies a
    // device of its own doesn't stop at this question.
    allowUsbDevice: async () => true,
    // `listed` with no radios is an answer that came back empty, not a failure to ask.
    pairedRadios: async () => ({ kind: 'listed', radios: [], bindLines: [] }),
    // Null names no obstacle, so a screen may go on to `scan`, which then finds nothing.
    scanObstacle: async () => null,
    // The outer call starts the scan and resolves to the function that ends it. Callers can
    // therefore clean up as usual.
    scan: async () => async () => {},
  } satisfies LinkDevices as LinkDevices,
  location: { place: new Published({ position: null, measured: null, home: null }) } as Pick<LocationService, 'place'>,
  gps: {
    receiver: new Published(null),
    choose: async () => {},
    listPorts: async () => [],
  } satisfies GpsService as GpsService,
  soundModem: {
    // Made anew at each call, so one reader's changes to the object don't reach the next.
    readings: async () => stats(),
    phoneDevices: async () => [],
    // Says both that there is no modem and that there are no sound cards; a test of the card lists
    // has to replace the whole answer.
    computerDevices: async () => ({ hasModem: false, inputs: [], outputs: [] }),
    keyingCards: async () => [],
    allowKeyingCard: async () => true,
    keyingPorts: async () => [],
    record: async () => null,
  } satisfies SoundModem as SoundModem,
  radioControl: {
    radios: new Published({}),
    read: async () => null,
    memories: async () => null,
    // The outcome of a radio that stays silent, in line with the nulls from `read` and `memories`.
    moveAprs: async () => ({ kind: 'no-answer' }),
    remember: async () => {},
  } satisfies RadioControl as RadioControl,
  winlink: {
    run: new Published<WinlinkRun>({ job: null, idleSince: 0, password: 'none', savePending: false }),
    rememberOnHello: async () => {},
    savePassword: async () => {},
    forgetPassword: async () => {},
    // Reports a start, yet `run` keeps `job: null`. A test that wants to see a running job has to
    // publish one itself.
    startJob: async () => true,
    stopJob: async () => {},
    dismissJob: async () => {},
    sendMail: async () => null,
  } satisfies WinlinkService as WinlinkService,
  radioFiles: {
    shown: new Published({ radio: null, transfers: [], saved: { received: [], sent: [], alwaysAccept: [] } }),
    // Sending is refused because of the channel, so no transfer is to be expected in `shown`.
    send: async () => ({ refused: 'channel' }),
    accept: async () => {},
    decline: async () => {},
    pause: async () => {},
    resume: async () => {},
    keepSending: async () => {},
    cancel: async () => {},
    forget: async () => {},
    pieceMap: async () => [],
    setAlwaysAccept: async () => {},
    savePhotoSize: async () => {},
    deleteReceived: async () => {},
    removeSent: async () => {},
    address: async () => null,
  } satisfies RadioFilesService as RadioFilesService,
  updates: {
    app: new Published(null),
    bundle: new Published(null),
    runsFromDownload: new Published(false),
    makesWay: new Published(false),
    // Completes without news: `app` and `bundle` stay null.
    check: async () => {},
    installApp: async () => {},
    applyBundle: async () => {},
    applyScripts: async () => {},
  } satisfies UpdatesService as UpdatesService,
  sstv: {
    receiving: new Published(NOTHING_HEARD),
    transmission: new Published(NOTHING_SENT),
    startListening: async () => {},
    stopListening: async () => {},
    // Like `scan`, resolves to a function that the caller runs when it no longer attends.
    attend: async () => async () => {},
    setListeningMode: async () => {},
    setSpeaker: async () => {},
    level: async () => 0,
    setTypedSender: async () => {},
    loadGallery: async () => {},
    setPictureSender: async () => {},
    // Saving reports success though nothing is written, which takes a screen down its path for a
    // saved picture.
    savePicture: async () => 'saved',
    deletePicture: async () => {},
    // Playback is said to have begun, but the position stays at 0 for as long as anyone asks.
    playRecording: async () => true,
    stopPlayback: async () => {},
    playbackPosition: async () => 0,
    saveRecording: async () => 'saved',
    isAudioChannelRunning: async () => false,
    sendSeconds: async () => 0,
    send: async () => {},
    stopSending: async () => {},
    forgetOutcome: async () => {},
    // There is no sound file to hand out, even though `saveSoundFile` reports one as saved.
    soundFile: async () => null,
    saveSoundFile: async () => 'saved',
  } satisfies SstvService as SstvService,
  cw: {
    state: new Published(CW_SILENCE),
    loadCwLog: async () => {},
    startCwListening: async () => {},
    stopCwListening: async () => {},
    relistenCw: async () => {},
    attend: async () => async () => {},
    cwStats: async () => null,
    // Completes at once and leaves `state` at `CW_SILENCE`, so no text shows as being sent.
    sendCwText: async () => {},
    stopSendingCwText: async () => {},
    cwSendSeconds: async () => 0,
    isAudioChannelRunning: async () => false,
    clearCwLog: async () => {},
  } satisfies CwService as CwService,
  mapRegions: {
    stored: new Published([]),
    downloads: new Published({}),
    problem: new Published(null),
    // The region operations change none of the three values above: after `downloadRegion` there is
    // neither a download nor a stored region.
    listRegions: async () => {},
    downloadRegion: async () => {},
    cancelDownload: async () => {},
    deleteRegion: async () => {},
    forgetProblem: async () => {},
    noteImport: async () => {},
  } satisfies MapRegions as MapRegions,
};
