import { type JournalKind, noteLink, noteUndecoded } from '../../foundation/logs/link-journal';
import type { Channel } from '../channels/channel';
import { kissPortFor } from '../channels/kiss-port';
import { DEFAULT_TNC_CONFIG, type KissTransportOptions, type TncConfig } from '../kiss-transport';
import { looksLikeMobilinkd } from '../radios/radio-models';
import type { StreamNote } from '../streams/byte-stream';
import type { StreamFactories } from '../streams/stream-factories';
import type { UsbDtrChoices } from '../streams/usb-devices';
import type { Transport } from '../transport';

/** What links take over from the station. */
export interface LinkStation {
  readonly callsign: string;
  readonly extraIdentities?: readonly string[];
  /** The name for APRS-IS, where it isn't the callsign. */
  readonly aprsIsLogin?: string;
  readonly usbDtrByDevice: UsbDtrChoices;
  readonly hfAllowed?: boolean;
}

/** One kind of link, with all that is true of it alone. */
export interface LinkKind<Settings extends object = object> {
  /** What a new channel is called. */
  readonly label: string;
  /** A few letters that stand for it on a packet line. */
  readonly tag: string;
  /** Where the channel leads, in the user's language. */
  detail(channel: Channel): string;
  /** What keeps the channel from working, in the user's language. */
  problem(channel: Channel, station: { readonly callsign: string }): string | null;
  /** Everything that the running link depends on, as plain data: when it changes, the link is built anew. */
  settings(channel: Channel, station: LinkStation): Settings;
  /** The link, not connected yet; null while something is missing, or where the platform has no such links. */
  build(settings: Settings, streams: StreamFactories): Transport | null;
}

export interface TncSettings {
  readonly id: string;
  /** What the TNC is told when the link comes up; null for nothing. */
  readonly tncConfig: TncConfig | null;
  readonly askBattery: boolean;
  readonly kissPort: number;
}

/** The device's name tells whether the TNC knows the state of its battery. */
export function tncSettings(channel: Channel, deviceName = ''): TncSettings {
  const { id, sendTncConfig, txDelay } = channel;
  return {
    id,
    tncConfig: sendTncConfig ? { ...DEFAULT_TNC_CONFIG, txDelay } : null,
    askBattery: sendTncConfig && looksLikeMobilinkd(deviceName),
    kissPort: kissPortFor(channel),
  };
}

export function tncOptions({ id, tncConfig, askBattery, kissPort }: TncSettings): KissTransportOptions {
  return { ...journalled(id), ...(tncConfig && { tncConfig }), askBattery, port: kissPort };
}

export function journalled(id: string): KissTransportOptions {
  return { onUndecoded: (report) => noteUndecoded(id, report) };
}

const JOURNAL_KINDS: Readonly<Record<'I' | 'W', JournalKind>> = { I: 'note', W: 'error' };

/** Into the channel's journal, but for the details: those would push everything else out of it. */
export function noteFor(id: string): StreamNote {
  return (level, text) => {
    if (level !== 'D') noteLink(id, JOURNAL_KINDS[level], text);
  };
}
