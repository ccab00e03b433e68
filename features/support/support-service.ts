import type { Holdings } from '../../engine/holdings';
import { readAppLog } from '../../foundation/app-log';
import { buildFacts } from '../../foundation/build-facts';
import { describeKeyStore, isDesktop } from '../../foundation/desktop';
import { describeFeatureFlags } from '../../foundation/feature-flags';
import { getLanguage } from '../../foundation/language';
import { readLinkJournal } from '../../foundation/link-journal';
import { describeServiceAlerts } from '../../foundation/service-alerts';
import { readBleLog } from '../../links/ble';
import { readBtLog } from '../../links/bt-classic';
import type { ChannelType } from '../../links/channel';
import { readUsbLog } from '../../links/usb-serial';
import { describeGpsReceiver } from '../location/gps-log';
import { gpsService } from '../location/station-gps';
import type { ReportSettings } from './settings-report';
import { composeSupportFile } from './support-file';

/** The logs lie where the station runs. */
export interface SupportFiles {
  /** Takes a support file now; the channel with this id comes first. */
  take(fromChannelId: string | null): Promise<string>;
}

type Engine = Pick<Holdings, 'state' | 'linkStatus' | 'background'>;

export function supportFiles(engine: Engine): SupportFiles {
  return {
    async take(fromChannelId) {
      const { transports } = engine.linkStatus.get();
      const channels = engine.state.get().config.channels.map((channel) => ({
        channel,
        link: transports.find(({ id }) => id === channel.id) ?? null,
        linkLog: readLinkJournal(channel.id),
        moduleLog: moduleLogFor(channel.type),
      }));
      return composeSupportFile({
        facts: buildFacts(),
        channels,
        appLog: readAppLog(),
        settings: reportSettings(engine),
        fromChannelId,
        now: Date.now(),
      });
    },
  };
}

function reportSettings({ state, background }: Engine): ReportSettings {
  const { config, lease, viewFilter } = state.get();
  return {
    config,
    language: getLanguage(),
    lease,
    batteryExempt: background.isIgnoringBatteryOptimizations(),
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
    default:
      return [];
  }
}
