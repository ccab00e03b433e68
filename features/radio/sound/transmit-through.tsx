import { Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { DesktopAudioDevice } from '../../../links/sound/desktop-modem';
import { GroupBody, useTheme } from '../../../ui';
import { useListing } from '../use-listing';
import { DeviceChips, DeviceField } from './device-chips';

interface TransmitThroughProps {
  readonly isAudioChannelRunning: () => Promise<boolean>;
  /** Said in place of the devices while the radio's own audio channel runs. */
  readonly channel: string;
  readonly outputs: readonly DesktopAudioDevice[];
  /** With an empty id for the system's own choice. */
  readonly stored: DesktopAudioDevice;
  readonly onPick: (device: DesktopAudioDevice) => void;
}

/** Which of the computer's outputs feeds the radio with something other than packets. */
export function TransmitThrough({ isAudioChannelRunning, channel, outputs, stored, onPick }: TransmitThroughProps) {
  const { type } = useTheme();
  const t = useT();
  const hasChannel = useListing(isAudioChannelRunning).found === true;
  const label = t('audio.transmitThrough');
  return (
    <GroupBody>
      <DeviceField label={label}>
        {hasChannel ? (
          <Text style={type.secondary}>{channel}</Text>
        ) : (
          <DeviceChips
            label={label}
            devices={outputs}
            stored={stored}
            onPick={(picked) => onPick(picked ?? { id: '', name: '' })}
          />
        )}
      </DeviceField>
      {!hasChannel && <Text style={type.caption}>{t('audio.desktop.outputHelp')}</Text>}
    </GroupBody>
  );
}
