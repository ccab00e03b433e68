/*
 * Shows the chosen Bluetooth LE device and opens a sheet that lists what a scan hears. Opening the
 * sheet starts the scanner, and closing it, choosing a device or leaving the screen stops it. The
 * scanner publishes its state, from which each render ranks the devices and words any problem as
 * advice. A choice is written to the channel in the background after the sheet has closed.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, Text } from 'react-native';
import { useStation } from '../../../engine/use-station';
import { isDesktop } from '../../../foundation/desktop';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { systemTiming } from '../../../foundation/time/timing';
import type { MessageKey } from '../../../i18n/catalog';
import { looksLikeBleTnc } from '../../../links/bluetooth/ble';
import type { Channel } from '../../../links/channels/channel';
import type { BleDevice } from '../../../native/link-modules/api';
import { useSnapshot } from '../../../seam/use-snapshot';
import { makeStyles, Touchable, useShared, useTheme } from '../../../ui';
import { useChannelWriter } from '../channel/channel-editor';
import type { AdviceProps } from '../device-parts';
import { type SystemPage, useSystemAdvice } from '../system-advice';
import { BleScanner, rankBleDevices, type ScanProblem } from './ble-scanner';
import { chooseDevice } from './choose-device';
import { ChosenDevice, DeviceOption, DeviceSheet, DeviceSheetNote } from './device-sheet';

/** The device of a Bluetooth LE channel, chosen among those that a scan hears. */
export function BleDeviceScan({ channel }: { readonly channel: Channel }) {
  const t = useT();
  const { linkDevices } = useStation();
  const { edit } = useChannelWriter(channel.id);
  // The initializer runs once, so one scanner lasts as long as the component. A new one on each
  // render would lose the devices heard and leave a running scan with nobody to stop it.
  const [scanner] = useState(() => new BleScanner(linkDevices, systemTiming));
  const { isScanning, devices, problem } = useSnapshot(scanner.state);
  const [isOpen, setOpen] = useState(false);
  // Without this a scan would go on after the screen is gone, until its own time limit.
  useEffect(() => () => scanner.stop(), [scanner]);

  const { enabled, bleAddress, bleName } = channel;
  const nameOf = (name: string) => name || t('channel.ble.unnamed');
  // The scanner catches what a scan throws and publishes it as a problem, so the promise needs no
  // handling here.
  const scan = () => void scanner.start();
  // Scans again only while the sheet is open, since a scan started behind a closed sheet would
  // have no list to fill.
  const advise = useSystemAdvice('channel.bleOpenSettings', () => {
    if (isOpen) scan();
  });

  function open() {
    setOpen(true);
    scan();
  }

  function close() {
    setOpen(false);
    scanner.stop();
  }

  // Closes first, which also ends the scan before the channel is changed. A device without a
  // company id is stored with -1.
  function choose({ address, name, companyId = -1, offers }: BleDevice) {
    close();
    // Choosing the current device of an enabled channel changes nothing and is not written. On a
    // disabled channel the same choice does go through.
    if (enabled && address === bleAddress) return;
    const device = { bleAddress: address, bleName: name, bleCompanyId: companyId, bleService: offers };
    detached(
      'channel.bleSelect',
      edit((channels) => chooseDevice(channels, channel.id, device)),
    );
  }

  // An error brings its own message. For the other kinds the text, and where there is one the
  // settings page, come from the table below.
  function adviceOn(met: ScanProblem): AdviceProps {
    if (met.kind === 'error') return advise(met.message, 'app');
    const { text, page } = PROBLEMS[met.kind];
    return advise(t(text), page);
  }

  // The channel's own device is listed even when it wasn't heard, with a signal of 0, and its row
  // then shows the address alone. So the note for an empty list can appear only on a channel
  // without a device. Devices that were already heard stay listed below a problem.
  const listed = rankBleDevices(devices, channel);
  return (
    <>
      <ChosenDevice
        device={bleAddress === '' ? null : { name: nameOf(bleName), address: bleAddress }}
        active={enabled}
        onPress={open}
      />
      <DeviceSheet
        visible={isOpen}
        onClose={close}
        title={t('channel.ble.section')}
        action={<ScanButton isScanning={isScanning} onPress={isScanning ? () => scanner.stop() : scan} />}
        filling
      >
        {problem && <DeviceSheetNote {...adviceOn(problem)} />}
        {!problem && listed.length === 0 && (
          <DeviceSheetNote text={t(isScanning ? 'channel.ble.scanning' : 'channel.ble.none')} />
        )}
        {listed.map((device) => (
          <DeviceOption
            key={device.address}
            name={nameOf(device.name)}
            detail={
              device.rssi === 0
                ? device.address
                : t('channel.ble.addressSignal', { address: device.address, rssi: device.rssi })
            }
            likely={looksLikeBleTnc(device)}
            chosen={device.address === bleAddress}
            onPress={() => choose(device)}
          />
        ))}
      </DeviceSheet>
    </>
  );
}

/**
 * Typed over each kind but 'error', so that a new kind of problem doesn't compile until it has a
 * text here.
 */
const PROBLEMS: Readonly<
  Record<Exclude<ScanProblem['kind'], 'error'>, { readonly text: MessageKey; readonly page?: SystemPage }>
> = {
  'no-module': { text: 'channel.ble.noModule' },
  unsupported: { text: isDesktop() ? 'channel.ble.unsupportedDesktop' : 'channel.ble.unsupported' },
  denied: { text: 'channel.ble.denied', page: 'app' },
  'switched-off': { text: 'channel.ble.switchedOff', page: 'bluetooth' },
  'needs-location': { text: 'channel.ble.needsLocation', page: 'location' },
  'broken-off': { text: 'channel.ble.scanFailed', page: 'bluetooth' },
};

/**
 * One button for both starting and stopping. The parent swaps the handler by the same flag that
 * swaps the label, so the two have to change together.
 */
function ScanButton({ isScanning, onPress }: { readonly isScanning: boolean; readonly onPress: () => void }) {
  const shared = useShared();
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  return (
    <Touchable role="button" aria-busy={isScanning} onPress={onPress} style={[shared.smallButton, styles.scan]}>
      {isScanning && <ActivityIndicator size="small" color={colors.brand700} />}
      <Text style={shared.smallButtonText}>{t(isScanning ? 'channel.ble.stop' : 'channel.ble.scan')}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(() => ({ scan: { flexDirection: 'row', gap: 8 } }));
