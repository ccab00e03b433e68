/*
 * Brings together what a screen for sending pictures needs: the look, the composed picture, the
 * transmission's state, the duration and the actions. A change of look has the composer make the
 * picture again; its preview then lets the description of the transmission exist, and from that
 * the service works out the seconds. Choosing a source goes to the composer, while transmitting
 * and making a sound file first read the finished picture back from the kept files. The composer's
 * state is shared by these hooks and is read afresh wherever the picture itself is needed.
 */
import { useEffect, useMemo, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { silenceLabel } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { keptFiles } from '../../../native/kept-files';
import { useSnapshot } from '../../../seam/use-snapshot';
import { confirmDialog, useDesktop } from '../../../ui';
import { voxHoldShare } from '../../cw/cw-settings';
import { soundName } from '../gallery/sstv-gallery';
import type { SstvPictureOnAir, SstvService } from '../sstv-service';
import type { SstvTransmission } from '../sstv-state';
import { pictureComposer, type SstvComposition, type SstvSendLook, type SstvSource } from './picture-composer';
import { type SendLook, useSendLook } from './use-send-look';

/** The Morse code behind a picture. */
const SSTV_CW_WPM = 20;
const SSTV_CW_PITCH_HZ = 800;

/**
 * Both parts have a problem of their own; leaving out the composer's gives the merged one the type
 * it has in the transmission.
 */
export interface SstvSendState extends Omit<SstvComposition, 'problem'>, SstvTransmission {}

/** The picture to send and the one that is on the air. */
export function useSstvSend(): SstvSendState {
  const composition = useSnapshot(pictureComposer.composition);
  const transmission = useSnapshot(useStation().sstv.transmission);
  // Where both parts have a member of the same name, the transmission's wins, except that a
  // problem in composing goes before one in sending.
  return { ...composition, ...transmission, problem: composition.problem ?? transmission.problem };
}

export interface Sending extends SendLook {
  readonly state: SstvSendState;
  /** How the picture would go out; null while there is none. */
  readonly onAir: SstvPictureOnAir | null;
  /** In words; empty until it is known. */
  readonly duration: string;
  /**
   * Settles without a change when no photo comes back.
   */
  readonly pick: (from: 'photos' | 'camera') => Promise<void>;
  readonly choose: (source: SstvSource) => Promise<void>;
  /** Asks the operator first. */
  readonly transmit: () => Promise<void>;
  /** The address of a file with the sound; null when it could not be made. */
  readonly makeSound: () => Promise<string | null>;
}

export function useSending(): Sending {
  const t = useT();
  const { sstv } = useStation();
  const isComputer = useDesktop();
  const send = useSendLook();
  const state = useSstvSend();
  const { look, mode, callsign, block } = send;
  const settings = useEngineValue(({ config }) => ({
    cwId: config.sstvCwId,
    cwHold: config.sstvCwHold,
    cwHoldLevel: voxHoldShare(config.voxHoldDb),
    output: { id: config.sstvDesktopOutputId, name: config.sstvDesktopOutputName },
    speaker: config.sstvSendSpeaker,
    volume: config.sstvSpeakerVolume,
    speakerOutput: { id: config.sstvDesktopSpeakerId, name: config.sstvDesktopSpeakerName },
  }));
  // Every new look is a picture to be made again.
  useEffect(() => detached('sstv.remake', pictureComposer.remake(look)), [look]);

  const { cwHold, cwHoldLevel, output } = settings;
  // An empty text stands for no identification, either because it is switched off or because there
  // is no callsign. With it on, a stored "n0call-7" arrives here as N0CALL and gives "DE N0CALL".
  const cwId = settings.cwId && callsign !== '' ? `DE ${callsign}` : '';
  const hasPicture = state.preview !== null;
  // The effect that asks for the duration runs again for each new object, hence the memo. It
  // depends on whether there is a preview and not on which one, so a remade picture alone doesn't
  // have the seconds worked out again.
  const onAir = useMemo((): SstvPictureOnAir | null => {
    if (!hasPicture) return null;
    const morse = { cwId, cwWpm: SSTV_CW_WPM, cwPitchHz: SSTV_CW_PITCH_HZ, cwHold, cwHoldLevel };
    // The output device is left out altogether on a phone, not passed as undefined.
    return { mode: mode.name, ...morse, ...(isComputer && { outputDevice: output }) };
  }, [hasPicture, mode, cwId, cwHold, cwHoldLevel, isComputer, output]);
  const seconds = useSendSeconds(sstv, onAir);

  async function transmit() {
    // Without a picture or with a blocked callsign nothing happens, not even the question.
    if (!onAir || block) return;
    const time = silenceLabel(seconds * 1000);
    // A running audio channel goes before the kind of device, so a computer with one gets the
    // channel's wording in the question.
    const way = (await sstv.isAudioChannelRunning()) ? 'channel' : isComputer ? 'computer' : 'phone';
    const agreed = await confirmDialog({
      title: t('sstv.send.confirm.title'),
      body: t(`sstv.send.confirm.${way}`, { mode: mode.name, time }),
      confirmText: t('sstv.send.transmit'),
      cancelText: t('common.cancel'),
    });
    if (!agreed) return;
    // The picture is read after the answer, because the dialog can stay open for long and the file
    // may be gone by then.
    const png = await readPicture(look);
    const { speaker: on, volume, speakerOutput } = settings;
    const copy = { on, volume, ...(isComputer && { output: speakerOutput }) };
    // The merged state shows the composer's problem first, so an old one left there would hide
    // what this transmission reports.
    pictureComposer.clearSendProblem();
    // Nothing is sent when the picture could be neither read nor made again.
    if (png) await sstv.send(onAir, png, mode.height, copy);
  }

  async function makeSound() {
    // Null passes through both steps: no picture to send means no reading, and no bytes mean no
    // sound file.
    const png = onAir && (await readPicture(look));
    return png && sstv.soundFile(onAir, png, soundName(mode.name, timeOfDay()));
  }

  async function pick(from: 'photos' | 'camera') {
    const photo = await pictureComposer.pickPhoto(from);
    // Without a photo the earlier source and the last outcome stay as they are.
    if (photo) await choose(photo);
  }

  async function choose(source: SstvSource) {
    // How the last picture went out is no longer of interest.
    detached('sstv.forgetOutcome', sstv.forgetOutcome());
    // The current look goes along with the source, since the effect that remakes the picture runs
    // for a changed look and not for a changed source.
    await pictureComposer.chooseSource(source, look);
  }

  const duration = seconds > 0 ? silenceLabel(seconds * 1000) : '';
  return { ...send, state, onAir, duration, pick, choose, transmit, makeSound };
}

/** A phone may have cleared the file away since the picture was made. */
async function readPicture(look: SstvSendLook): Promise<Uint8Array | null> {
  // The composition is looked up at each call, not once outside, because remaking may put the
  // preview at another address.
  const read = () => {
    const { preview } = pictureComposer.composition.get();
    return preview === null ? null : keptFiles.fetch(preview);
  };
  const png = await read();
  if (png) return png;
  await pictureComposer.remake(look);
  // A second miss gives null; there is no further attempt.
  return read();
}

/** 0 until it is known. */
function useSendSeconds(sstv: SstvService, onAir: SstvPictureOnAir | null): number {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    // Without a picture the old seconds must go, or the duration of the last one would stay on
    // show.
    if (!onAir) return setSeconds(0);
    let isWanted = true;
    detached(
      'sstv.sendSeconds',
      sstv.sendSeconds(onAir).then((answer) => isWanted && setSeconds(answer)),
    );
    return () => {
      // Settings may change before the answer comes. A late answer for the earlier transmission is
      // then dropped, so it can't overwrite the newer one.
      isWanted = false;
    };
  }, [sstv, onAir]);
  return seconds;
}
