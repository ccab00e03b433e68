import { type Channel, sendsTncConfig } from './channel';
import { kissPortFor } from './kiss-port';
import { type UsbDtrChoices, usbDtrFor } from './usb-devices';

// Tells which changes of a channel need another link, and which the running one can live with.

/** What a channel's link is built from besides the channel itself. */
interface ChannelBuildContext {
  readonly callsign: string;
  readonly extraIdentities?: readonly string[];
  readonly aprsIsLogin?: string;
  readonly usbDtrByDevice: UsbDtrChoices;
}

/** A text that changes exactly when the running link of the channel has to be built anew. */
export function channelBuildSignature(channel: Channel, context: ChannelBuildContext): string {
  return JSON.stringify(buildSettings(channel, context));
}

function buildSettings(channel: Channel, context: ChannelBuildContext): readonly unknown[] {
  const kissPort = kissPortFor(channel);
  const { txDelay } = channel;
  const sendTncConfig = sendsTncConfig(channel);
  switch (channel.type) {
    case 'aprs-is': {
      const { callsign, extraIdentities = [], aprsIsLogin = callsign } = context;
      const { isHost, isPort, isTransmit, isFilter, isRangeKm } = channel;
      return ['is', callsign, isHost, isPort, isTransmit, isFilter, isRangeKm, extraIdentities, aprsIsLogin];
    }
    case 'bluetooth':
      return ['bt', channel.btAddress, channel.btName, sendTncConfig, txDelay, kissPort];
    case 'ble': {
      const { bleAddress, bleName, bleMode, bleLineEnding } = channel;
      return ['ble', bleAddress, bleName, bleMode, bleLineEnding, sendTncConfig, txDelay, kissPort];
    }
    case 'usb': {
      const { usbVendorId: vendorId, usbName, usbProductId: productId, usbPort, usbBaud } = channel;
      const dtr = usbDtrFor(context.usbDtrByDevice, { vendorId, productId });
      return ['usb', vendorId, usbName, productId, usbPort, usbBaud, sendTncConfig, txDelay, kissPort, dtr];
    }
    case 'audio':
      return [
        'audio',
        channel.audioInputSource,
        channel.audioOutput,
        channel.audioInputDeviceType,
        channel.audioOutputDeviceType,
        channel.audioPttMode,
        channel.audioPttVendorId,
        channel.audioPttProductId,
        channel.audioPttLine,
        channel.audioDecodeEffort,
        channel.audioModemMode,
        channel.audioFx25,
        channel.audioFx25CheckBytes,
        txDelay,
        channel.audioInputDeviceId,
        channel.audioOutputDeviceId,
        channel.audioPttPort,
        channel.audioPttCm108Pin,
        channel.audioPttCm108VendorId,
        channel.audioPttCm108ProductId,
        channel.audioPttCm108Path,
      ];
    case 'network': {
      const { tcpHost, tcpPort, tcpProtocol, isTransmit } = channel;
      return ['net', tcpHost, tcpPort, tcpProtocol, isTransmit, sendTncConfig, txDelay, kissPort];
    }
  }
}

/** Read when a frame is sent, or only shown: no running link depends on them. */
const FIELDS_WITHOUT_A_LINK: ReadonlySet<string> = new Set<keyof Channel>([
  'name',
  'isCustomHost',
  'bleCompanyId',
  'bleService',
  'benshiAprsMemory',
  'pathMode',
  'customPath',
]);

/** The lists differ at most in fields that no running link depends on. */
export function channelsShapeEqual(one: readonly Channel[], other: readonly Channel[]): boolean {
  return one.length === other.length && one.every((channel, place) => isSameShape(channel, other[place]));
}

function isSameShape(one: Channel, other: Channel | undefined): boolean {
  if (one === other) return true;
  const fields = new Map(Object.entries(other ?? {}));
  return Object.entries(one).every(([field, value]) => FIELDS_WITHOUT_A_LINK.has(field) || fields.get(field) === value);
}
