/*
 * Lists the account's devices and opens the name sheet for the one that is pressed. `chosen` is
 * the single state: it both opens the sheet and tells which device the sheet's save or removal
 * applies to. The work itself is done by the callbacks of the owner, who also supplies the new
 * list.
 */
import { useState } from 'react';
import type { AccountDevice } from '../../../engine/features/cloud';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { NavRow, onComputer, SettingsGroup } from '../../../ui';
import { DeviceNameSheet } from './device-name-sheet';
import { deviceLabel, platformWord } from './device-words';

interface DevicesCardProps {
  readonly devices: readonly AccountDevice[];
  readonly onRename: (device: AccountDevice, name: string | null) => Promise<void>;
  readonly onRemove: (device: AccountDevice) => Promise<void>;
}

/** Every device that is signed in to the account. */
export function DevicesCard({ devices, onRename, onRemove }: DevicesCardProps) {
  const t = useT();
  const [chosen, setChosen] = useState<AccountDevice | null>(null);
  // Stands after the hooks, so their order stays the same when the list becomes empty.
  if (devices.length === 0) return null;

  // Closes the sheet at once and lets the action run on. `chosen` still holds the device after
  // `setChosen(null)`, since the new state is seen only by the next render.
  function act(place: string, action: (device: AccountDevice) => Promise<void>) {
    setChosen(null);
    if (chosen) detached(place, action(chosen));
  }

  return (
    <>
      <SettingsGroup title={t('devices.title')} detail={t(onComputer() ? 'devices.detail.computer' : 'devices.detail')}>
        {devices.map((device) => (
          <NavRow
            key={device.id}
            title={deviceLabel(device, t)}
            status={device.current ? t('devices.thisDevice') : platformWord(device, t)}
            onPress={() => setChosen(device)}
          />
        ))}
      </SettingsGroup>
      <DeviceNameSheet
        device={chosen}
        onClose={() => setChosen(null)}
        onSave={(name) => act('devices.rename', (device) => onRename(device, name))}
        onRemove={() => act('devices.remove', onRemove)}
      />
    </>
  );
}
