import { formatRosterEntry, parseRoster, type RosterEntry, type RosterRejection } from '../features/igate/roster';
import { isRecord } from '../foundation/json';
import { textOr, textsOf } from '../foundation/state/stored-values';
import type { MessageKey } from '../i18n/catalog';
import type { Channel } from '../links/channels/channel';

/** The gate between the station's radios and APRS-IS. */
export interface IgateSettings {
  /** Pass what radios hear to APRS-IS. The gate runs only while this is on. */
  readonly toInternet: boolean;
  /** Transmit traffic of APRS-IS for stations nearby. */
  readonly toRf: boolean;
  /** Pass on only what came without a digipeater. */
  readonly directOnly: boolean;
  /** Ids of the channels to work through; empty to choose by itself. */
  readonly isChannelId: string;
  readonly rfChannelId: string;
  readonly txPath: readonly string[];
  readonly messages: boolean;
  readonly positions: boolean;
  /** The stations whose positions are transmitted: "N0CALL-9", or "N0CALL-*" for every SSID. */
  readonly roster: readonly string[];
}

export const DEFAULT_IGATE: IgateSettings = {
  toInternet: false,
  toRf: false,
  directOnly: false,
  isChannelId: '',
  rfChannelId: '',
  txPath: [],
  messages: true,
  positions: false,
  roster: [],
};

export function normalizeIgate(stored: unknown): IgateSettings {
  if (!isRecord(stored)) return DEFAULT_IGATE;
  return {
    toInternet: stored.toInternet === true,
    toRf: stored.toRf === true,
    directOnly: stored.directOnly === true,
    // A channel that is gone stays named: the gate then stops and says why, rather than working through another one.
    isChannelId: textOr(stored.isChannelId, ''),
    rfChannelId: textOr(stored.rfChannelId, ''),
    txPath: textsOf(stored.txPath),
    messages: stored.messages !== false,
    positions: stored.positions === true,
    roster: textsOf(stored.roster),
  };
}

/** The APRS-IS channel that the gate works through. */
export function igateIsChannel({ isChannelId }: IgateSettings, channels: readonly Channel[]): Channel | null {
  const usable = igateChannelChoices(channels, 'aprs-is').filter(({ enabled }) => enabled);
  return chosen(usable, isChannelId) ?? null;
}

/** The radio channel that the gate transmits on. */
export function igateRfChannel({ rfChannelId }: IgateSettings, channels: readonly Channel[]): Channel | null {
  const usable = igateChannelChoices(channels, 'rf').filter(({ enabled }) => enabled);
  const transmitting = usable.filter(({ isTransmit }) => isTransmit);
  return chosen(rfChannelId === '' && transmitting.length > 0 ? transmitting : usable, rfChannelId) ?? null;
}

/** The channels of one side of the gate, switched on or off. */
export function igateChannelChoices(channels: readonly Channel[], side: 'aprs-is' | 'rf'): readonly Channel[] {
  return channels.filter(({ type }) => (type === 'aprs-is') === (side === 'aprs-is'));
}

function chosen(channels: readonly Channel[], id: string): Channel | undefined {
  return id === '' ? channels[0] : channels.find((channel) => channel.id === id);
}

export const IGATE_BLOCKER_LABEL = {
  'no-callsign': 'igate.blocker.noCallsign',
  'no-internet-channel': 'igate.blocker.noInternetChannel',
  'internet-receive-only': 'igate.blocker.internetReceiveOnly',
  'no-rf-channel': 'igate.blocker.noRfChannel',
  'internet-channel-off': 'igate.blocker.internetChannelOff',
  'rf-channel-off': 'igate.blocker.rfChannelOff',
  'rf-receive-only': 'igate.blocker.rfReceiveOnly',
} as const satisfies Readonly<Record<string, MessageKey>>;

type IgateBlocker = keyof typeof IGATE_BLOCKER_LABEL;

/** Why the gate can't work, whether it is switched on or not. */
export function igateBlocker(
  settings: IgateSettings,
  channels: readonly Channel[],
  stationCallsign: string,
): IgateBlocker | null {
  if (stationCallsign.trim() === '') return 'no-callsign';
  const internet = igateIsChannel(settings, channels);
  if (!internet) return settings.isChannelId === '' ? 'no-internet-channel' : 'internet-channel-off';
  if (!internet.isTransmit) return 'internet-receive-only';
  if (!settings.toRf) return null;
  const radio = igateRfChannel(settings, channels);
  if (!radio) return settings.rfChannelId === '' ? 'no-rf-channel' : 'rf-channel-off';
  return radio.isTransmit ? null : 'rf-receive-only';
}

export const ROSTER_REJECTION_LABEL: Readonly<Record<RosterRejection, MessageKey>> = {
  empty: 'igate.roster.empty',
  'wildcard-not-ssid': 'igate.roster.wildcardNotSsid',
  'not-a-callsign': 'igate.roster.notACallsign',
  'bad-ssid': 'igate.roster.badSsid',
};

export function rosterEntries({ roster }: IgateSettings): readonly RosterEntry[] {
  return parseRoster(roster).entries;
}

/** What becomes of the lines that the operator typed: the roster to store, and what isn't taken. */
export function reviewRoster(lines: readonly string[]) {
  const { entries, rejected } = parseRoster(lines);
  return { text: entries.map(formatRosterEntry), rejected };
}

/** Whose positions the APRS-IS servers have to send us. They take a callsign as it is, and only a star for its SSIDs. */
export function igateFilterCallsigns(settings: IgateSettings): readonly string[] {
  if (!settings.toInternet || !settings.positions) return [];
  return rosterEntries(settings).map((entry) =>
    entry.ssid === undefined ? `${entry.call}*` : formatRosterEntry(entry),
  );
}
