/*
 * Runs a software modem on the sound devices as if it were a KISS TNC, by feeding its stream to a
 * KissTransport. The settings step gathers device choice, push-to-talk and decoding into one modem
 * description, which the build step hands on unchanged. The modem mode is settled in that
 * description, so the slot time given to the transport fits the mode the modem is told to use.
 */
import { t } from '../../foundation/locale/language';
import { isFeatureOn } from '../../foundation/remote/feature-flags';
import type { Channel } from '../channels/channel';
import { DEFAULT_TNC_CONFIG, KissTransport } from '../kiss-transport';
import { NEARBY_RECONNECT_POLICY } from '../reconnect';
import { effectiveModemMode, fx25CheckBytesFor, modemSlotTime } from '../sound/audio-channel';
import type { AudioModemOptions } from '../sound/audio-modem';
import type { StreamFactories } from '../streams/stream-factories';
import type { Transport } from '../transport';
import { journalled, type LinkKind, type LinkStation, noteFor } from './link-kind';

export const audio: LinkKind<Settings> = {
  label: 'Audio modem',
  tag: 'AUD',
  detail({ audioModemMode, audioPttMode }) {
    const ptt = t(`channel.describe.ptt.${audioPttMode}`);
    // The stored mode isn't taken at its word but passed through the feature switch first. Only a
    // result of hf300 names the mode ahead of the push-to-talk method.
    const isHf = effectiveModemMode(audioModemMode, isFeatureOn('hf-packet')) === 'hf300';
    return isHf ? `${t('audio.mode.hf300')} · ${ptt}` : t('channel.describe.audio', { ptt });
  },
  problem: () => null,
  settings,
  build,
};

type Settings = ReturnType<typeof settings>;

/**
 * A station that says nothing about HF counts as not allowing it.
 */
function settings(channel: Channel, { hfAllowed = false }: LinkStation) {
  const { id, txDelay } = channel;
  return { id, txDelay, modem: modemOptions(channel, hfAllowed) };
}

function build({ id, txDelay, modem }: Settings, { audioModem }: StreamFactories): Transport | null {
  if (!audioModem) return null;
  // The channel's txDelay and the slot time for the mode must come after the spread, or the
  // defaults would win.
  return new KissTransport(id, () => audioModem(modem, noteFor(id)), {
    ...journalled(id),
    kind: 'audio',
    reconnect: NEARBY_RECONNECT_POLICY,
    tncConfig: { ...DEFAULT_TNC_CONFIG, txDelay, slotTime: modemSlotTime(modem.modemMode) },
  });
}

function modemOptions(channel: Channel, hfAllowed: boolean) {
  // Vendor ID and port count for serial push-to-talk alone: in any other mode they become 0 and an
  // empty string, even if the channel still holds an earlier choice. The cm108 block likewise is
  // null outside its own mode.
  const isSerial = channel.audioPttMode === 'serial';
  return {
    inputSource: channel.audioInputSource,
    outputStream: channel.audioOutput,
    inputDeviceType: channel.audioInputDeviceType,
    outputDeviceType: channel.audioOutputDeviceType,
    pttVendorId: isSerial ? channel.audioPttVendorId : 0,
    pttProductId: channel.audioPttProductId,
    pttUseRts: channel.audioPttLine === 'rts',
    cm108:
      channel.audioPttMode === 'cm108'
        ? {
            pin: channel.audioPttCm108Pin,
            vendorId: channel.audioPttCm108VendorId,
            productId: channel.audioPttCm108ProductId,
            name: channel.audioPttCm108Name,
            path: channel.audioPttCm108Path,
          }
        : null,
    maximumEffort: channel.audioDecodeEffort === 'maximum',
    modemMode: effectiveModemMode(channel.audioModemMode, hfAllowed),
    fx25CheckBytes: fx25CheckBytesFor(channel.audioFx25, channel.audioFx25CheckBytes),
    desktop: {
      inputId: channel.audioInputDeviceId,
      inputName: channel.audioInputDeviceName,
      outputId: channel.audioOutputDeviceId,
      outputName: channel.audioOutputDeviceName,
      pttMode: channel.audioPttMode,
      pttPort: isSerial ? channel.audioPttPort : '',
    },
  } satisfies AudioModemOptions;
}
