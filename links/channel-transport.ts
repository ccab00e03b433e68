/*
 * Turns the settings of a channel into a transport that has not been connected.
 * buildChannelTransport picks a builder by channel type; each one returns null where an address,
 * device, callsign or platform stream it needs is absent, and otherwise hands the transport a
 * function that makes its stream, so nothing is opened here. Except for APRS-IS, every type ends
 * in a KissTransport, with shared options from tncOptions or, for audio, from journalled. These
 * are spread first, so what a builder sets after them wins.
 */
import { aprsIsCallsignProblem } from '../core';
import { type JournalKind, noteLink, noteUndecoded } from '../foundation/link-journal';
import { appFacts } from '../native/app-facts';
import { AprsIsTransport } from './aprs-is';
import { aprsIsSoftware } from './aprs-is-login';
import { effectiveModemMode, fx25CheckBytesFor, modemSlotTime } from './audio-channel';
import type { AudioModemOptions } from './audio-modem';
import { withBenshiControl } from './benshi-link';
import { advertisedCompany, looksLikeTidradio } from './ble';
import { looksLikeRadtel } from './ble-services';
import type { StreamNote } from './byte-stream';
import { type Channel, chosenSerialDevice, resolveChannelFilter, sendsTncConfig } from './channel';
import { kissPortFor } from './kiss-port';
import { DEFAULT_TNC_CONFIG, KissTransport, type KissTransportOptions, type TncConfig } from './kiss-transport';
import { withLinkFacts } from './radio-identity';
import { looksLikeAilunceHa2, looksLikeBbLink, looksLikeMobilinkd } from './radio-models';
import { NEARBY_RECONNECT_POLICY } from './reconnect';
import { type StreamFactories, streamFactories } from './stream-factories';
import { createTcpLineStream } from './tcp';
import type { Transport } from './transport';
import { type UsbDtrChoices, usbDtrFor } from './usb-devices';

interface LinkConfig {
  readonly callsign: string;
  readonly usbDtrByDevice: UsbDtrChoices;
}

/**
 * The link of a channel, not connected yet, or null while the channel can't have one: no device was chosen, the station
 * has no callsign, or the platform has no such links.
 */
export function buildChannelTransport(
  channel: Channel,
  config: LinkConfig,
  extraIdentities: readonly string[] = [],
  aprsIsLogin?: string,
  hfAllowed = false,
  streams: StreamFactories = streamFactories(),
): Transport | null {
  // Without a default, a channel type that gets no case here is a compile error under strict null
  // checks, not a link that is silently undefined.
  switch (channel.type) {
    case 'aprs-is':
      return aprsIsLink(channel, config.callsign, extraIdentities, aprsIsLogin, streams);
    case 'bluetooth':
      return bluetoothLink(channel, streams);
    case 'ble':
      return bleLink(channel, streams);
    case 'usb':
      return usbLink(channel, config.usbDtrByDevice, streams);
    case 'audio':
      return audioLink(channel, hfAllowed, streams);
    case 'network':
      return networkLink(channel, streams);
  }
}

function aprsIsLink(
  channel: Channel,
  callsign: string,
  extraIdentities: readonly string[],
  login: string | undefined,
  { tcp }: StreamFactories,
): Transport | null {
  if (aprsIsCallsignProblem(callsign) !== null) return null;
  const address = { host: channel.isHost, port: channel.isPort };
  const createStream = () => createTcpLineStream(tcp(address, 'APRS-IS'), noteFor(channel));
  // Spreading false adds nothing, so login and passcode are absent, not undefined, unless their
  // conditions hold. The filter gets null for the place, so no position goes into it.
  return new AprsIsTransport(channel.id, createStream, {
    callsign,
    ...(login !== undefined && { login }),
    // A client that shows the passcode of its callsign may send.
    ...(!channel.isTransmit && { passcode: -1 }),
    filter: resolveChannelFilter(channel, callsign, null, extraIdentities),
    ...aprsIsSoftware(appFacts.appVersion ?? ''),
  });
}

function bluetoothLink(channel: Channel, { btClassic }: StreamFactories): Transport | null {
  const { id, btAddress, btName } = channel;
  if (btAddress === '' || !btClassic) return null;
  // Each stream that the transport asks for is wrapped on its own, so the wrapper never outlives
  // its stream into the next one.
  return new KissTransport(id, () => withBenshiControl(id, btName, btClassic(btAddress, noteFor(channel))), {
    ...tncOptions(channel, btName),
    kind: 'kiss-bt-classic',
  });
}

function bleLink(channel: Channel, { ble }: StreamFactories): Transport | null {
  const { id, bleAddress, bleName, bleMode } = channel;
  if (bleAddress === '' || !ble) return null;
  const createStream = () =>
    withLinkFacts(id, withBenshiControl(id, bleName, ble(bleAddress, bleMode, bleName)), advertisedCompany);
  // The order counts: tncOptions may have set tncConfig, and the last spread replaces it with
  // undefined for devices that take no KISS parameters. askBattery stays as tncOptions chose it.
  return new KissTransport(id, createStream, {
    ...tncOptions(channel, bleName),
    kind: 'kiss-ble',
    framing: bleMode === 'text' ? 'tnc2' : 'kiss',
    lineEnding: channel.bleLineEnding === 'none' ? '' : '\n',
    ...(takesNoParameters(bleName) && { tncConfig: undefined }),
  });
}

function usbLink(channel: Channel, dtrChoices: UsbDtrChoices, { usbSerial }: StreamFactories): Transport | null {
  const device = chosenSerialDevice(channel);
  if (!device || !usbSerial) return null;
  // Read once, while the link is built: another DTR choice takes effect only through a new link,
  // which is why channelBuildSignature counts it in.
  const dtr = usbDtrFor(dtrChoices, device);
  return new KissTransport(channel.id, () => usbSerial(device, channel.usbBaud, dtr), {
    ...tncOptions(channel, channel.usbName),
    kind: 'kiss-serial',
    reconnect: NEARBY_RECONNECT_POLICY,
  });
}

function networkLink(channel: Channel, { tcp }: StreamFactories): Transport | null {
  const { tcpHost: host, tcpPort: port } = channel;
  // Only the host decides: unlike the other stream factories, tcp is not tested for being there.
  if (host === '') return null;
  return new KissTransport(channel.id, () => tcp({ host, port }, 'KISS'), {
    ...tncOptions(channel),
    kind: 'kiss-tcp',
    reconnect: NEARBY_RECONNECT_POLICY,
    framing: channel.tcpProtocol === 'text' ? 'tnc2' : 'kiss',
    lineEnding: '\r\n',
    canTransmit: channel.isTransmit,
  });
}

function audioLink(channel: Channel, hfAllowed: boolean, { audioModem }: StreamFactories): Transport | null {
  if (!audioModem) return null;
  const options = audioModemOptions(channel, hfAllowed);
  // Goes round tncOptions: a sound modem gets no KISS port and no battery question, and its TNC
  // settings are given without asking sendsTncConfig. The slot time follows options.modemMode, the
  // mode after hfAllowed was applied, not the one stored in the channel.
  return new KissTransport(channel.id, () => audioModem(options, noteFor(channel)), {
    ...journalled(channel),
    kind: 'audio',
    tncConfig: { ...DEFAULT_TNC_CONFIG, txDelay: channel.txDelay, slotTime: modemSlotTime(options.modemMode) },
  });
}

/** What every link to a TNC has. The device's name tells whether the TNC knows the state of its battery. */
function tncOptions(channel: Channel, deviceName = ''): KissTransportOptions {
  const { txDelay } = channel;
  const isSent = sendsTncConfig(channel);
  // Of a TNC that others share, nothing is changed but what the user has set.
  const tncConfig: TncConfig = channel.type === 'network' ? { txDelay } : { ...DEFAULT_TNC_CONFIG, txDelay };
  // When the channel doesn't send its TNC settings, tncConfig is left out altogether and the
  // battery isn't asked for either, whatever the device name. Network channels pass no name, so
  // looksLikeMobilinkd judges an empty text for them.
  return {
    ...journalled(channel),
    ...(isSent && { tncConfig }),
    askBattery: isSent && looksLikeMobilinkd(deviceName),
    port: kissPortFor(channel),
  };
}

/** Devices whose own firmware is the TNC: KISS parameters are lost on them, or stop them altogether. */
export function takesNoParameters(bleName: string): boolean {
  // One match is enough, and in bleLink it takes the whole tncConfig away, txDelay included.
  return [looksLikeBbLink, looksLikeAilunceHa2, looksLikeTidradio, looksLikeRadtel].some((is) => is(bleName));
}

function audioModemOptions(channel: Channel, hfAllowed: boolean) {
  const isSerial = channel.audioPttMode === 'serial';
  // A channel can still hold settings of a PTT mode that isn't chosen, so some are masked here: in
  // cm108 mode pttVendorId becomes 0 and pttPort empty, and in serial mode cm108 is null.
  // pttProductId and pttUseRts are passed on in every mode.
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

function journalled({ id }: Channel): KissTransportOptions {
  return { onUndecoded: (report) => noteUndecoded(id, report) };
}

/**
 * There is no entry for 'D', as noteFor drops that level before it looks up the kind.
 */
const JOURNAL_KINDS: Readonly<Record<'I' | 'W', JournalKind>> = { I: 'note', W: 'error' };

/** Into the channel's journal, but for the details: those would push everything else out of it. */
function noteFor({ id }: Channel): StreamNote {
  return (level, text) => {
    if (level !== 'D') noteLink(id, JOURNAL_KINDS[level], text);
  };
}
