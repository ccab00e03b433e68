import type { AppEngine } from '../../../engine/app-engine';
import { backgroundLink } from '../../../engine/background/background-link';
import { useEngineValue } from '../../../engine/use-engine';
import { isDesktop } from '../../../foundation/desktop';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { appFacts } from '../../../native/app-facts';
import { ToggleRow } from '../../../ui';
import { activeBeaconProfiles } from '../../beacon/beacon-profile';
import { needsAlwaysLocation } from '../../location/ios-access';

/** The switch above all beacons. */
export function BeaconingRow() {
  const t = useT();
  const startBeaconing = useEngineValue((engine) => engine.startBeaconing);
  const stopBeaconing = useEngineValue((engine) => engine.stopBeaconing);
  const beaconing = useEngineValue(({ config }) => config.beaconing);
  const hasCallsign = useEngineValue(({ config }) => config.callsign.trim() !== '');
  const kind = useEngineValue(beaconingKind);
  const isStopped = kind === 'no-permission' || kind === 'location-off';
  return (
    <ToggleRow
      title={t('radio.beaconing')}
      detail={t(useEngineValue(beaconingDetail))}
      tone={beaconing && isStopped ? 'warning' : 'normal'}
      info={{ placement: 'radio.beaconing', docs: 'beaconing', text: t('radio.beaconing.info') }}
      value={beaconing}
      disabled={!hasCallsign}
      onChange={(on) =>
        on ? detached('radio.startBeaconing', startBeaconing()) : detached('radio.stopBeaconing', stopBeaconing())
      }
    />
  );
}

/**
 * A station that looks for its position counts as running, for its other beacons go out. Where there are none, nothing
 * does before the first fix.
 */
export function beaconingKind({ config, beacon }: AppEngine): AppEngine['beacon']['kind'] {
  if (beacon.kind !== 'running' || beacon.lastLatitude !== null) return beacon.kind;
  const enabled = activeBeaconProfiles(config.beacons);
  const needGps = enabled.length > 0 && enabled.every(({ source }) => source === 'gps');
  return needGps ? (beacon.gpsTrouble ?? 'no-fix') : 'running';
}

/** iOS sends no positions of a locked phone whose user allows the location only while the app is open. */
export function stopsWhenLocked({ config, backgroundRunning, iosLocation }: AppEngine): boolean {
  const { platform } = appFacts;
  return needsAlwaysLocation({ platform, beaconing: config.beaconing, backgroundRunning, access: iosLocation });
}

/** The desktop host does so by itself, phones with a service of theirs, and a browser's page ends with its tab. */
function goesOnBehind(engine: AppEngine): boolean {
  return (
    isDesktop() || (backgroundLink.isBackgroundLinkAvailable && engine.backgroundRunning && !stopsWhenLocked(engine))
  );
}

function beaconingDetail(engine: AppEngine): MessageKey {
  const { config } = engine;
  if (config.callsign.trim() === '') return 'radio.beaconing.noCallsign';
  if (!config.beaconing) return 'radio.beaconing.offStarts';
  switch (beaconingKind(engine)) {
    case 'running':
      return goesOnBehind(engine) ? 'radio.beaconing.onBackground' : 'radio.beaconing.onForeground';
    case 'no-permission':
      return 'radio.beaconing.noPermissionLong';
    case 'location-off':
      return 'radio.beaconing.locationOffLong';
    case 'no-fix':
      return 'radio.beaconing.noFixLong';
    case 'off':
      return 'radio.beaconing.starting';
  }
}
