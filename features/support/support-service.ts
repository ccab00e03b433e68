/*
 * Gathers what a support file or the report on one channel needs and hands it to the composers.
 * Both are built from the same two parts: a record of the whole station, and a record for a
 * channel that joins its link status, its journal and the log of its kind of module. `take` reads
 * channels, link rows and settings from the engine at the moment of the call, while the other
 * exports get them from their caller. Nothing is kept here between calls, so each report asks for
 * the logs anew.
 */
import type { LinkStatusRow } from '../../engine/app-engine';
import type { Holdings } from '../../engine/holdings';
import { buildFacts } from '../../foundation/build-facts';
import { describeKeyStore, isDesktop } from '../../foundation/desktop';
import { getLanguage } from '../../foundation/locale/language';
import { readAppLog } from '../../foundation/logs/app-log';
import { readLinkJournal } from '../../foundation/logs/link-journal';
import { describeFeatureFlags } from '../../foundation/remote/feature-flags';
import { describeServiceAlerts } from '../../foundation/remote/service-alerts';
import { timeOfDay } from '../../foundation/time/timing';
import { readBleLog } from '../../links/bluetooth/ble';
import { readBtLog } from '../../links/bluetooth/bt-classic';
import type { Channel, ChannelType } from '../../links/channels/channel';
import { readUsbLog } from '../../links/streams/usb-serial';
import { describeGpsReceiver } from '../location/gps/gps-log';
import { gpsService } from '../location/gps/station-gps';
import type { ChannelDiagnostics } from './channel-block';
import type { ReportSettings } from './settings-report';
import { composeLinkDiagnostics, composeSupportFile } from './support-file';

/** The logs lie where the station runs. */
export interface SupportFiles {
  /** Takes a support file now; the channel with this id comes first. */
  take(fromChannelId: string | null): Promise<string>;
}

type Engine = Pick<Holdings, 'state' | 'linkStatus' | 'background'>;

export function supportFiles(engine: Engine): SupportFiles {
  return {
    async take(fromChannelId) {
      const { channels } = engine.state.get().config;
      // A null id, or one that no configured channel has, finds nothing, and the file is then
      // composed with a null `fromChannelId`.
      const from = channels.find(({ id }) => id === fromChannelId);
      // Nothing is awaited between the reads of the state, so the channels and the settings belong
      // to the same moment.
      return supportFile(channels, engine.linkStatus.get().transports, reportSettings(engine), from);
    },
  };
}

export function supportFile(
  channels: readonly Channel[],
  links: readonly LinkStatusRow[],
  settings: ReportSettings,
  from?: Channel,
): string {
  return composeSupportFile({
    ...stationRecord(settings),
    channels: channels.map((channel) => channelRecord(channel, links)),
    fromChannelId: from?.id ?? null,
  });
}

/** For whoever asks about one channel and not about the whole station. */
export function channelReport(channel: Channel, links: readonly LinkStatusRow[], settings: ReportSettings): string {
  // Here the channel's fields lie flat beside the station's, where a support file nests one record
  // per channel. A name used by both records would take the channel's value.
  return composeLinkDiagnostics({ ...stationRecord(settings), ...channelRecord(channel, links) });
}

function stationRecord(settings: ReportSettings) {
  return { facts: buildFacts(), appLog: readAppLog(), settings, now: timeOfDay() };
}

function channelRecord(channel: Channel, links: readonly LinkStatusRow[]): ChannelDiagnostics {
  // A channel without a status row still gets a record, with `link` null.
  return {
    channel,
    link: links.find(({ id }) => id === channel.id) ?? null,
    linkLog: readLinkJournal(channel.id),
    moduleLog: moduleLogFor(channel.type),
  };
}

function reportSettings({ state, background }: Engine): ReportSettings {
  const { config, lease, iosLocation, viewFilter } = state.get();
  return {
    config,
    language: getLanguage(),
    lease,
    batteryExempt: background.isIgnoringBatteryOptimizations(),
    iosLocation,
    onWeb: buildFacts().platform === 'web',
    onDesktop: isDesktop(),
    gpsReceiver: describeGpsReceiver(gpsService.receiver.get()),
    databaseKey: describeKeyStore(),
    featureFlags: describeFeatureFlags(),
    serviceAlerts: describeServiceAlerts(),
    viewFilter,
  };
}

function moduleLogFor(type: ChannelType): readonly string[] {
  switch (type) {
    case 'ble':
      return readBleLog();
    case 'bluetooth':
      return readBtLog();
    case 'usb':
      return readUsbLog();
    // Other types have no module log here and give an empty list, so whoever composes the report
    // needs no check for null.
    default:
      return [];
  }
}
