import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { chosenSoundDevice } from '../../../links/sound/audio-channel';
import type { DesktopAudioDevice } from '../../../links/sound/desktop-modem';
import { Chip, ChipRow, FieldHeading, hapticSelect, type SettingsInfo, useTheme } from '../../../ui';

interface ListedChipsProps<Device> {
  /** What is chosen here, for screen readers. */
  readonly label: string;
  /** Stands before the devices and leaves the choice to the system. */
  readonly automatic?: { readonly label: string; readonly chosen: boolean; readonly onPress: () => void };
  readonly devices: readonly Device[];
  /** Tells the devices apart. */
  readonly idOf: (device: Device) => string;
  readonly labelOf: (device: Device) => string;
  readonly chosen: Device | null;
  /** The name of the stored device while the machine doesn't have it. */
  readonly missing?: string | null;
  /** Called for the chosen device too: it may have been recognised under another port or path than the stored one. */
  readonly onPick: (device: Device) => void;
}

/** One of the devices that the machine has. The stored one stays in sight while it is unplugged. */
export function ListedChips<Device>(props: ListedChipsProps<Device>) {
  const { label, automatic, devices, idOf, labelOf, chosen, missing = null, onPick } = props;
  const t = useT();

  const pressing = (press: () => void) => () => {
    hapticSelect();
    press();
  };

  return (
    <ChipRow label={label}>
      {automatic && <Chip {...automatic} onPress={pressing(automatic.onPress)} />}
      {devices.map((device) => (
        <Chip
          key={idOf(device)}
          label={labelOf(device)}
          chosen={chosen !== null && idOf(device) === idOf(chosen)}
          onPress={pressing(() => onPick(device))}
        />
      ))}
      {missing !== null && <Chip label={t('audio.desktop.missing', { name: missing })} chosen disabled />}
    </ChipRow>
  );
}

interface DeviceFieldProps {
  readonly label: string;
  readonly info?: SettingsInfo;
  /** What to do while the machine has no such device; null while it has one. */
  readonly none?: string | null;
  readonly children: ReactNode;
}

/** The chips of devices under their heading. */
export function DeviceField({ label, info, none = null, children }: DeviceFieldProps) {
  const { type } = useTheme();
  return (
    <View>
      <FieldHeading strong label={label} info={info} />
      {none !== null && <Text style={[type.secondary, styles.none]}>{none}</Text>}
      {children}
    </View>
  );
}

const styles = { none: { marginBottom: 8 } } as const;

interface DeviceChipsProps {
  readonly label: string;
  readonly devices: readonly DesktopAudioDevice[];
  /** With an empty id for the system's own choice. */
  readonly stored: DesktopAudioDevice;
  readonly onPick: (device: DesktopAudioDevice | null) => void;
}

/** One of the computer's sound devices. */
export function DeviceChips({ label, devices, stored, onPick }: DeviceChipsProps) {
  const t = useT();
  const { id, name } = stored;
  const chosen = chosenSoundDevice(devices, id, name);
  return (
    <ListedChips
      label={label}
      automatic={{ label: t('audio.desktop.default'), chosen: id === '', onPress: () => onPick(null) }}
      devices={devices}
      idOf={(device) => device.id}
      labelOf={(device) => device.name}
      chosen={chosen}
      missing={id === '' || chosen ? null : name || id}
      onPick={onPick}
    />
  );
}
