import { MINUTE_MS } from '../../foundation/time/durations';
import type { ChannelType } from '../../links/channels/channel';
import { type ChannelDiagnostics, channelBlock, hasModuleLog, logSection } from './channel-block';
import { describeSettings, type ReportSettings } from './settings-report';

/** Which build took the file, each part null where it isn't known. */
interface ReportFacts {
  readonly appVersion: string | null;
  readonly buildNumber: string | null;
  readonly platform: string | null;
  readonly osVersion: string | null;
}

/** What is told of the station, however many of its channels are. */
interface StationRecord {
  readonly facts: ReportFacts;
  /** Oldest first. */
  readonly appLog: readonly string[];
  readonly settings: ReportSettings;
  readonly now: number;
}

export interface SupportFileInput extends StationRecord {
  /** In the order of the configuration. */
  readonly channels: readonly ChannelDiagnostics[];
  /** The channel that the user has trouble with. */
  readonly fromChannelId: string | null;
}

export interface LinkDiagnosticsInput extends StationRecord, ChannelDiagnostics {}

/** Everything that somebody who helps from afar wants to know about a station, as one text. */
export function composeSupportFile(input: SupportFileInput): string {
  const { channels, appLog, settings, fromChannelId } = input;
  const from = channels.find(({ channel }) => channel.id === fromChannelId);
  const ordered = from ? [from, ...channels.filter((record) => record !== from)] : channels;
  const lines = [
    ...header('support file', input),
    ...(from ? [`From: the ${from.channel.name} channel`] : []),
    `Channels: ${channels.length}`,
    '',
    ...describeSettings(settings),
    '',
    ...appLogSection(appLog),
    ...ordered.flatMap((record, place) => {
      const { channel } = record;
      const isShownAbove = ordered.slice(0, place).some((earlier) => earlier.channel.type === channel.type);
      return ['', `==== ${channel.name} ====`, '', ...channelBlock(record, hasModuleLog(channel) && isShownAbove)];
    }),
  ];
  return lines.join('\n');
}

/** The same about one channel alone. */
export function composeLinkDiagnostics(input: LinkDiagnosticsInput): string {
  const lines = [
    ...header('channel diagnostics', input),
    '',
    ...channelBlock(input, false),
    '',
    ...describeSettings(input.settings),
    '',
    ...appLogSection(input.appLog),
  ];
  return lines.join('\n');
}

function header(title: string, { facts, now }: StationRecord): readonly string[] {
  return [`Quilvane: ${title}`, `Taken: ${new Date(now).toISOString()}`, clockLine(now), `App: ${buildWords(facts)}`];
}

function appLogSection(appLog: readonly string[]): readonly string[] {
  return logSection('App log', appLog, 'Nothing has been recorded.');
}

function buildWords({ appVersion, buildNumber, platform, osVersion }: ReportFacts): string {
  const where = platform === 'web' ? 'on the web, in' : `on ${platform || 'unknown'}`;
  return `${appVersion || 'unknown'}${buildNumber ? ` (build ${buildNumber})` : ''} ${where} ${osVersion || 'unknown'}`;
}

/** Logs tell the time of the device. The offset is what its time lacks to UTC, in minutes, as `Date` gives it. */
export function clockLine(time: number, offset = new Date(time).getTimezoneOffset()): string {
  const minutes = Math.abs(Math.round(offset));
  const two = (number: number) => String(number).padStart(2, '0');
  const zone = `UTC${offset > 0 ? '-' : '+'}${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`;
  const local = new Date(time - offset * MINUTE_MS).toISOString().slice(0, 19).replace('T', ' ');
  return `Times below: this device's own clock, ${zone} (${local} when taken)`;
}

/** "quilvane-support-ble-20250305-1407.txt", in the user's own time. */
export function linkDiagnosticsFileName(kind: string, time: number): string {
  const at = new Date(time);
  const two = (number: number) => String(number).padStart(2, '0');
  const date = `${at.getFullYear()}${two(at.getMonth() + 1)}${two(at.getDate())}`;
  return `quilvane-${kind}-${date}-${two(at.getHours())}${two(at.getMinutes())}.txt`;
}

export function diagnosticsKind(type: ChannelType): string {
  if (type === 'aprs-is') return 'aprsis';
  return type === 'bluetooth' ? 'bt' : type;
}
