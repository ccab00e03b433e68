/*
 * Draws the settings of a channel that uses a USB serial device. The list of devices comes first,
 * or an error for the platform where USB serial isn't supported. Baud rate and DTR appear only
 * once a device is chosen, while TX delay and KISS port are there in any case. The DTR choice goes
 * into the app's configuration under the device; the other rows write to the channel through
 * update.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  chosenSerialDevice,
  type SerialDevice,
  USB_BAUD_RATES,
  usbDtrFor,
  withUsbDtr,
} from '../../../links/streams/usb-devices';
import { isSupported } from '../../../links/streams/usb-serial';
import { appFacts } from '../../../native/app-facts';
import { ChipChoice, FieldHeading, GroupBody, SectionHeading, SettingsGroup, ToggleRow, useShared } from '../../../ui';
import type { ChannelEditorProps } from './channel-editor';
import { KissPortRow } from './kiss-port-row';
import { TxDelayRow } from './tx-delay-row';
import { UsbDevicesSection } from './usb-devices-section';

/** A TNC on a USB port, or on a serial cable with one. */
export function UsbChannelEditor({ channel, update }: ChannelEditorProps) {
  // Read from what the channel has stored and not from what is plugged in, so baud rate and DTR
  // can be set while the device is away.
  const device = chosenSerialDevice(channel);
  return (
    <>
      {isSupported() ? <UsbDevicesSection channel={channel} /> : <NoUsb />}
      {device && (
        <SettingsGroup>
          <BaudRate channel={channel} update={update} />
          <Dtr device={device} name={channel.usbName} />
        </SettingsGroup>
      )}
      <SettingsGroup>
        <TxDelayRow channel={channel} update={update} />
        <KissPortRow channel={channel} update={update} />
      </SettingsGroup>
    </>
  );
}

/**
 * NoUsb looks its text up by platform, so each value of appFacts.platform needs an entry here.
 */
const NO_USB = { android: 'channel.usb.noHost', ios: 'channel.usb.noIos', web: 'channel.usb.noWeb' } as const;

/**
 * Takes the place of the device list, under a section heading of its own.
 */
function NoUsb() {
  const shared = useShared();
  const t = useT();
  return (
    <>
      <SectionHeading label={t('channel.usb.section')} />
      <View style={shared.errorBlock}>
        <Text style={shared.errorText}>{t(NO_USB[appFacts.platform])}</Text>
      </View>
    </>
  );
}

/**
 * The rate is stored with the channel, unlike DTR, which is stored by device.
 */
function BaudRate({ channel, update }: ChannelEditorProps) {
  const t = useT();
  const label = t('channel.usb.baud');
  return (
    <GroupBody>
      <View>
        <FieldHeading
          strong
          label={label}
          info={{ placement: 'channel.usb.baud', docs: 'usb-serial-tnc', text: t('channel.usb.baud.help') }}
        />
        <ChipChoice
          label={label}
          value={channel.usbBaud}
          options={USB_BAUD_RATES.map((value) => ({ value, label: String(value) }))}
          onChange={(usbBaud) => update({ usbBaud })}
        />
      </View>
    </GroupBody>
  );
}

/** The choice belongs to the device: whatever channel uses it raises DTR or doesn't. */
function Dtr({ device, name }: { readonly device: SerialDevice; readonly name: string }) {
  const t = useT();
  // The choice is no field of the channel, so it can't go through the editor's update.
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // Looked up by device, so two channels with the same device show the same state, and a change
  // made for one is seen in the other. The handler below builds the new map from the configuration
  // it is handed, not from the one that was drawn.
  const isRaised = useEngineValue(({ config }) => usbDtrFor(config.usbDtrByDevice, device));
  return (
    <ToggleRow
      title={t('channel.usb.dtr')}
      detail={
        isRaised
          ? t('channel.usb.dtr.on', { device: name || t('channel.usb.dtr.thisDevice') })
          : t('channel.usb.dtr.off')
      }
      value={isRaised}
      onChange={(on) =>
        detached(
          'channel.usbDtr',
          updateConfig(({ usbDtrByDevice }) => ({ usbDtrByDevice: withUsbDtr(usbDtrByDevice, device, on) })),
        )
      }
    />
  );
}
