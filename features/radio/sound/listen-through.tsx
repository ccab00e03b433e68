import { useStation } from '../../../engine/use-station';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  AUDIO_DEVICE_SYSTEM_DEFAULT,
  AUDIO_DEVICE_TYPES,
  describeAudioDevice,
} from '../../../links/sound/audio-channel';
import type { DesktopAudioDevice } from '../../../links/sound/desktop-modem';
import { ChipChoice, GroupBody, SectionHeading, SettingsGroup, useDesktop } from '../../../ui';
import { SoundNotes, TextBlock } from '../device-parts';
import { useListing } from '../use-listing';
import { DeviceChips } from './device-chips';

/** Inputs that a phone may have besides its microphone, in the order in which they are offered. */
const OTHER_INPUTS: readonly number[] = [
  AUDIO_DEVICE_TYPES.usbHeadset,
  AUDIO_DEVICE_TYPES.usbDevice,
  AUDIO_DEVICE_TYPES.usbAccessory,
  AUDIO_DEVICE_TYPES.wiredHeadset,
  AUDIO_DEVICE_TYPES.lineAnalog,
  AUDIO_DEVICE_TYPES.auxLine,
  AUDIO_DEVICE_TYPES.dock,
  AUDIO_DEVICE_TYPES.bluetoothSco,
];

interface ListenThroughProps {
  /** Where the tip beside the heading stands, for usage statistics, and the page that tells more. */
  readonly placement: string;
  readonly docs: string;
  /** Said in place of the devices while it listens through the radio's own audio channel. */
  readonly channel: string | null;
  readonly phone: { readonly type: number; readonly onPick: (type: number) => void };
  readonly computer: {
    readonly inputs: readonly DesktopAudioDevice[];
    /** With an empty id for the system's own choice. */
    readonly stored: DesktopAudioDevice;
    readonly onPick: (device: DesktopAudioDevice) => void;
  };
}

/** Which input hears the radio, for what listens to something other than packets. */
export function ListenThrough({ placement, docs, channel, phone, computer }: ListenThroughProps) {
  const t = useT();
  const isComputer = useDesktop();
  const label = t('audio.listenThrough');
  return (
    <>
      <SectionHeading
        label={label}
        info={{ text: t(isComputer ? 'sstv.input.detail.computer' : 'sstv.input.detail'), placement, docs }}
      />
      <SoundNotes />
      {channel !== null ? (
        <TextBlock text={channel} />
      ) : (
        <SettingsGroup>
          <GroupBody>
            {isComputer ? (
              <DeviceChips
                label={label}
                devices={computer.inputs}
                stored={computer.stored}
                onPick={(picked) => computer.onPick(picked ?? { id: '', name: '' })}
              />
            ) : (
              <PhoneInput {...phone} />
            )}
          </GroupBody>
        </SettingsGroup>
      )}
    </>
  );
}

/** Each kind of device stands for whichever of them is plugged in. */
function PhoneInput({ type: chosen, onPick }: ListenThroughProps['phone']) {
  const t = useT();
  const { soundModem } = useStation();
  const devices = useListing(soundModem.phoneDevices).found ?? [];
  const attached = OTHER_INPUTS.filter((type) => devices.some((device) => device.isInput && device.type === type));
  const offered = [AUDIO_DEVICE_SYSTEM_DEFAULT, AUDIO_DEVICE_TYPES.builtinMic, ...attached];
  return (
    <ChipChoice
      label={t('audio.listenThrough')}
      value={chosen}
      // One that was chosen earlier stays in sight while it is unplugged.
      options={[...new Set([...offered, chosen])].map((type) => ({
        value: type,
        label: type === AUDIO_DEVICE_SYSTEM_DEFAULT ? t('audio.automatic') : describeAudioDevice({ type }),
      }))}
      onChange={onPick}
    />
  );
}
