import { useMemo } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { type BeaconProfile, enableBeaconProfile } from './beacon-profile';

type BeaconPatch = Partial<Omit<BeaconProfile, 'id'>>;

/** Changes fields of one beacon; the function works on the beacon as it is by then. */
type SaveBeacon = (change: BeaconPatch | ((profile: BeaconProfile) => BeaconPatch)) => void;

/** What the beacon's page gives to its sections. */
export interface BeaconSectionProps {
  /** As it is stored: another record after each change, wherever it was made. */
  readonly profile: BeaconProfile;
  readonly save: SaveBeacon;
}

export interface BeaconWriter {
  readonly save: SaveBeacon;
  /** Switching one on switches off every other that says it is the same station or object. */
  readonly setEnabled: (on: boolean) => Promise<void>;
  readonly remove: () => Promise<void>;
}

/** The one way in which screens change a beacon: two quick edits both land, whoever made them. */
export function useBeaconWriter(id: string): BeaconWriter {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return useMemo(() => {
    const edit = (change: BeaconListEdit) =>
      updateConfig(({ beacons, callsign }) => {
        const profile = beacons.find((one) => one.id === id);
        const edited = profile ? change(beacons, profile, callsign) : beacons;
        return edited === beacons ? null : { beacons: edited };
      });
    return {
      save(change) {
        const saving = edit((beacons, profile) => {
          const patch = typeof change === 'function' ? change(profile) : change;
          return changes(profile, patch) ? replaced(beacons, { ...profile, ...patch }) : beacons;
        });
        detached('beacon.save', saving);
      },
      setEnabled: (on) =>
        edit((beacons, profile, callsign) =>
          on ? enableBeaconProfile(beacons, id, callsign) : replaced(beacons, { ...profile, enabled: false }),
        ),
      remove: () => edit((beacons) => beacons.filter((one) => one.id !== id)),
    };
  }, [id, updateConfig]);
}

type BeaconListEdit = (
  beacons: readonly BeaconProfile[],
  profile: BeaconProfile,
  stationCallsign: string,
) => readonly BeaconProfile[];

function replaced(beacons: readonly BeaconProfile[], profile: BeaconProfile): readonly BeaconProfile[] {
  return beacons.map((one) => (one.id === profile.id ? profile : one));
}

/** Every field is committed when it is left, also untouched, and each change goes to the disk and to other devices. */
function changes(profile: BeaconProfile, patch: BeaconPatch): boolean {
  return JSON.stringify({ ...profile, ...patch }) !== JSON.stringify(profile);
}
