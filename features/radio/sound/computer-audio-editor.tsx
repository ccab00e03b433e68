/*
 * Lays out the settings of the audio channel on a computer. The device list and the readings of
 * the modem are fetched at the top and handed down, while choices go out through update and come
 * back as channel props. A channel that is off gets little more than the device pickers; one that
 * is on also gets the signal, modem, keying and recording sections. The serial port picker reads a
 * listing of its own and is mounted only while the keying mode is serial.
 */
import { Text } from 'react-native';
import type { ModemReadings } from '../../../engine/links/sound-modem';
import { useStation } from '../../../engine/use-station';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useFeatureFlag } from '../../../foundation/remote/feature-flags';
import { chosenPttPort, pttChoiceFor } from '../../../links/sound/audio-channel';
import type { DesktopAudioDevices } from '../../../links/sound/desktop-modem';
import { type DesktopSerialEntry, serialPortLabel } from '../../../links/streams/desktop-serial';
import { GroupBody, SettingsGroup, SmallButton, useTheme } from '../../../ui';
import type { ChannelEditorProps } from '../channel/channel-editor';
import { TxDelayRow } from '../channel/tx-delay-row';
import { AccentNote, SoundNotes, TextBlock } from '../device-parts';
import { useListing } from '../use-listing';
import {
  EffortSection,
  Fx25Section,
  LiveSignal,
  ModemModeSection,
  PttLineSection,
  PttModeSection,
  RecordSection,
} from './audio-sections';
import { Cm108PttSettings } from './cm108-ptt-settings';
import { DeviceChips, DeviceField, ListedChips } from './device-chips';
import { useModemReadings } from './use-modem-readings';

const DEVICES_EVERY_MS = 2000;

/** The audio modem of the desktop host, on the sound devices of the computer. */
export function ComputerAudioEditor({ channel, update }: ChannelEditorProps) {
  const t = useT();
  const hasHf = useFeatureFlag('hf-packet');
  const { soundModem } = useStation();
  const { found, reread } = useListing(soundModem.computerDevices);
  // May be null, which hides the names of the devices in use and the note about dropped sound.
  const readings = useModemReadings(DEVICES_EVERY_MS, channel.enabled);
  // Shows nothing until the first list is in, rather than claiming that there is no modem. Both
  // early returns have to stay below the hooks, since React needs the same hooks in the same order
  // on every render.
  if (!found) return null;
  if (!found.hasModem) return <TextBlock text={t('audio.desktop.unavailable')} />;

  const props = { channel, update };
  // Built once and placed in both layouts below, so devices can be picked before the channel is
  // switched on.
  const devices = <DesktopSoundDevices {...props} devices={found} readings={readings} onRescan={() => void reread()} />;
  if (!channel.enabled) {
    return (
      <>
        <TextBlock text={t('audio.desktop.pickFirst')} />
        <SoundNotes />
        {devices}
      </>
    );
  }
  // The keying mode decides which rows stand between the mode and the delay: 'serial' brings the
  // port and its line, 'cm108' the card and its pin, and other modes bring neither.
  return (
    <>
      <LiveSignal />
      <SoundNotes />
      {devices}
      <SettingsGroup>
        {hasHf && <ModemModeSection {...props} />}
        <Fx25Section {...props} />
        <EffortSection {...props} />
      </SettingsGroup>
      <SettingsGroup>
        <PttModeSection {...props} serialHelp={t('audio.desktop.ptt.serial.help')} />
        {channel.audioPttMode === 'serial' && <DesktopPttPort {...props} />}
        {channel.audioPttMode === 'serial' && <PttLineSection {...props} />}
        {channel.audioPttMode === 'cm108' && <Cm108PttSettings {...props} />}
        <TxDelayRow {...props} isModem />
      </SettingsGroup>
      <SettingsGroup>
        <RecordSection help={t('audio.desktop.record.help')} />
      </SettingsGroup>
    </>
  );
}

interface DesktopSoundDevicesProps extends ChannelEditorProps {
  readonly devices: DesktopAudioDevices;
  readonly readings: ModemReadings | null;
  readonly onRescan: () => void;
}

/**
 * Id and name are written together for either direction. When DeviceChips reports null for the
 * system's own choice, both become empty strings, and an empty id is what marks the default chip
 * as chosen on the next render.
 */
function DesktopSoundDevices({ channel, update, devices, readings, onRescan }: DesktopSoundDevicesProps) {
  const { type } = useTheme();
  const t = useT();
  const listen = t('audio.listenThrough');
  const transmit = t('audio.transmitThrough');
  // Boolean() around the overruns matters: a bare 0 would be handed to React Native as a child,
  // and it doesn't accept a number outside a Text.
  return (
    <SettingsGroup>
      <GroupBody>
        <DeviceField label={listen}>
          <DeviceChips
            label={listen}
            devices={devices.inputs}
            stored={{ id: channel.audioInputDeviceId, name: channel.audioInputDeviceName }}
            onPick={(device) =>
              update({ audioInputDeviceId: device?.id ?? '', audioInputDeviceName: device?.name ?? '' })
            }
          />
        </DeviceField>
        <Text style={type.caption}>{t('audio.desktop.inputHelp')}</Text>
        <InUse name={readings?.inputName} />
      </GroupBody>
      <GroupBody>
        <DeviceField label={transmit}>
          <DeviceChips
            label={transmit}
            devices={devices.outputs}
            stored={{ id: channel.audioOutputDeviceId, name: channel.audioOutputDeviceName }}
            onPick={(device) =>
              update({ audioOutputDeviceId: device?.id ?? '', audioOutputDeviceName: device?.name ?? '' })
            }
          />
        </DeviceField>
        <Text style={type.caption}>{t('audio.desktop.outputHelp')}</Text>
        <InUse name={readings?.outputName} />
        <SmallButton ownLine label={t('channel.rescan')} onPress={onRescan} />
      </GroupBody>
      {Boolean(readings?.overruns) && (
        <GroupBody>
          <AccentNote text={t('audio.desktop.dropped')} />
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

/** The device that the running modem really has: the chosen one may have been missing when it started. */
function InUse({ name }: { readonly name?: string }) {
  const { type } = useTheme();
  const t = useT();
  // Without a name, as when there are no readings, the line is left out altogether.
  return name ? <Text style={type.caption}>{t('audio.desktop.using', { name })}</Text> : null;
}

/** The serial port whose line keys the radio. */
function DesktopPttPort({ channel, update }: ChannelEditorProps) {
  const t = useT();
  const { soundModem } = useStation();
  const { found, reread } = useListing(soundModem.keyingPorts);
  const { audioPttVendorId: vendorId, audioPttProductId: productId, audioPttPort: port, audioPttName: name } = channel;
  const ports = found ?? [];
  const label = t('audio.desktop.ptt.port');
  const chosen = chosenPttPort(ports, vendorId, productId, port);
  // Either field is enough, so a port stored without a vendor id still counts. Vendor id 0 with
  // port 'COM3' is a choice; 0 with an empty port is none.
  const isChosen = vendorId > 0 || port !== '';

  // What identifies the port comes from pttChoiceFor, not straight from the listed entry. The
  // label is stored beside it to name the port while it is unplugged.
  function pick(listed: DesktopSerialEntry) {
    const choice = pttChoiceFor(listed);
    update({
      audioPttVendorId: choice.vendorId,
      audioPttProductId: choice.productId,
      audioPttPort: choice.port,
      audioPttName: serialPortLabel(listed),
    });
  }

  // The advice for an empty list appears only if nothing is stored. Otherwise the stored port
  // stays in sight as a missing chip under its name, or its port if the name is empty: with no
  // ports listed, port 'COM3' and no name, the chip says COM3. Neither appears while found is
  // still null.
  return (
    <GroupBody>
      <DeviceField label={label} none={found?.length === 0 && !isChosen ? t('audio.desktop.ptt.noPort') : null}>
        <ListedChips
          label={label}
          devices={ports}
          idOf={(listed) => listed.port}
          labelOf={serialPortLabel}
          chosen={chosen}
          missing={found && isChosen && !chosen ? name || port : null}
          onPick={pick}
        />
      </DeviceField>
      <SmallButton ownLine label={t('channel.rescan')} onPress={() => void reread()} />
    </GroupBody>
  );
}
