/*
 * Lists the USB serial devices that are plugged in and lets the user pick the one for this
 * channel. On each render the stored choice is matched against the listing, and the match decides
 * which row is marked, what a press does and whether the device is reported as missing. Choosing
 * asks for permission if needed, stores the choice through the channel writer and reads the list
 * again. Where the platform wants a picker, the picked device takes the same path.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useStation } from '../../../engine/use-station';
import { isDesktop } from '../../../foundation/desktop';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Channel } from '../../../links/channels/channel';
import {
  chosenSerialDevice,
  findSerialDevice,
  looksLikeUsbTnc,
  sameUsbDevice,
  usbAddress,
  usbDeviceLabel,
  usbDeviceStoredName,
} from '../../../links/streams/usb-devices';
import { needsPicker, requestDevice } from '../../../links/streams/usb-serial';
import type { UsbSerialDevice } from '../../../native/link-modules/api';
import { makeStyles, SectionHeading, SmallButton, Touchable, useShared, useTheme } from '../../../ui';
import { chooseDevice } from '../bluetooth/choose-device';
import { Advice, DeviceIcon, DeviceName, LikelyTnc } from '../device-parts';
import { useLink } from '../use-link';
import { useListing } from '../use-listing';
import { useChannelWriter } from './channel-editor';
import { toggleChannel } from './toggle-channel';

/** The USB serial devices that are plugged in, of which the channel uses one. */
export function UsbDevicesSection({ channel }: { readonly channel: Channel }) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const { linkDevices } = useStation();
  const writer = useChannelWriter(channel.id);
  const { found, error, reread } = useListing(linkDevices.usbDevices);
  const [isDenied, setDenied] = useState(false);
  const isUp = useLink(channel.id)?.state === 'connected';

  // The link notices that a device was plugged in again or pulled out before anybody has looked for it here.
  useEffect(() => {
    // The list is read when the link comes up, and the cleanup reads it once more when the link
    // goes down or the section closes. While the link is down the effect does nothing.
    if (!isUp) return;
    void reread();
    return () => void reread();
  }, [isUp, reread]);

  const { enabled, usbName } = channel;
  const own = chosenSerialDevice(channel);
  const devices = found ?? [];
  // Only a candidate so far. If the choice was stored for port A and the match sits at port B, it
  // counts as the channel's device only while the link is connected. A choice stored without a
  // port accepts the match anywhere.
  const likelyOwn = own && findSerialDevice(devices, own);
  // At another port than the chosen one it is the channel's device only if the link has found it there.
  const ownDevice = isUp || own?.at === undefined || own.at === likelyOwn?.at ? likelyOwn : null;
  // Compares by identity, so ownDevice has to be an element of this same list and not a copy of
  // one.
  const isOwn = (device: UsbSerialDevice) => device === ownDevice;
  // The device itself is left out, or each one would be its own twin.
  const hasTwin = (device: UsbSerialDevice) =>
    devices.some((other) => other !== device && sameUsbDevice(other, device));
  // A refused permission hides an error of the listing until a later choice is allowed.
  const problem = isDenied ? t('channel.usb.denied') : error;
  // As long as found is null the list hasn't been read, so nothing can be called missing yet. A
  // channel that is off misses nothing either.
  const isMissing = enabled && own !== null && found !== null && ownDevice === null;
  const missing = usbName === '' ? t('channel.usb.notAttached') : t('channel.usb.namedNotAttached', { name: usbName });

  async function choose(device: UsbSerialDevice) {
    // Asks only where permission isn't there yet. A request that fails counts as a refusal, so the
    // user sees the denied message.
    const isAllowed = device.hasPermission || (await linkDevices.allowUsbDevice(device.deviceId).catch(() => false));
    // This also clears the message of an earlier refusal once a device is allowed.
    setDenied(!isAllowed);
    if (!isAllowed) return;
    // The port to store comes from the device if it has one, and otherwise from its place if a
    // twin is plugged in. Take two of one model without a port, at places 1-1 and 1-2: choosing
    // the second stores 1-2, while the same device alone is stored without a place.
    const { vendorId: usbVendorId, productId: usbProductId, port, at } = device;
    // A device that is the only one of its model is the channel's at whatever port it comes back.
    const usbPort = port ?? (hasTwin(device) ? at : undefined) ?? '';
    const chosen = { usbVendorId, usbProductId, usbPort, usbName: usbDeviceStoredName(device) };
    await writer.edit((channels) => chooseDevice(channels, channel.id, chosen));
    // The request above may have changed the device's permission, which each row shows, so the
    // list is read again after the choice is stored.
    await reread();
  }

  /** A browser shows a device only after the user has picked it in the browser's own chooser. */
  async function pick() {
    const picked = await requestDevice();
    // Without a picked device the earlier choice stays.
    if (picked) await choose(picked);
  }

  // A press on the device in use switches the channel off. Any other press chooses, including one
  // on the device of a channel that is off, which then goes through the permission step again.
  const press = (device: UsbSerialDevice) =>
    enabled && isOwn(device)
      ? detached('channel.usbDeselect', toggleChannel(writer, channel, false))
      : detached('channel.usbSelect', choose(device));

  return (
    <>
      <SectionHeading label={t('channel.usb.section')} />
      {problem !== null && (
        <View role="alert" style={shared.errorBlock}>
          <Text style={shared.errorText}>{problem}</Text>
        </View>
      )}
      {found?.length === 0 && problem === null && (
        <View style={shared.block}>
          {needsPicker() ? (
            <Advice
              text={t('channel.usb.noneWeb')}
              button={{ label: t('channel.usb.chooseWeb'), onPress: () => detached('channel.usbPick', pick()) }}
            />
          ) : (
            <Advice
              text={t(isDesktop() ? 'channel.usb.noneDesktop' : 'channel.usb.none')}
              button={{ label: t('channel.rescan'), onPress: () => void reread() }}
            />
          )}
        </View>
      )}
      {[...devices.filter(looksLikeUsbTnc), ...devices.filter((device) => !looksLikeUsbTnc(device))].map((device) => (
        <DeviceRow
          key={device.deviceId}
          device={device}
          hasTwin={hasTwin(device)}
          isChosen={isOwn(device)}
          isActive={enabled && isOwn(device)}
          onPress={() => press(device)}
        />
      ))}
      {devices.length > 0 && needsPicker() && (
        <View style={styles.another}>
          <SmallButton
            ownLine
            label={t('channel.usb.chooseAnotherWeb')}
            onPress={() => detached('channel.usbPick', pick())}
          />
        </View>
      )}
      {isMissing && (
        <View style={shared.block}>
          <Advice
            text={`${missing} ${t('channel.usb.willReconnect')}`}
            button={{
              label: t('channel.usb.stopUsing'),
              // Ends the notice by switching the channel off, since only an enabled channel
              // reports a missing device.
              onPress: () => detached('channel.usbStop', toggleChannel(writer, channel, false)),
            }}
          />
        </View>
      )}
    </>
  );
}

interface DeviceRowProps {
  readonly device: UsbSerialDevice;
  /** Another one of its model is plugged in. */
  readonly hasTwin: boolean;
  /**
   * Holds for a channel that is off as well: the row then says that it is chosen but isn't
   * highlighted.
   */
  readonly isChosen: boolean;
  /** It is chosen, and the channel is on. */
  readonly isActive: boolean;
  readonly onPress: () => void;
}

function DeviceRow({ device, hasTwin, isChosen, isActive, onPress }: DeviceRowProps) {
  const shared = useShared();
  const { colors } = useTheme();
  const t = useT();
  // A device without a port is described by its address, one with a port by its product name.
  const place = device.port === undefined ? usbAddress(device) : device.productName;
  // Two of one model would otherwise read alike. With a twin plugged in, a device at 1-2 gets " ·
  // 1-2" added, if its place is known.
  const twinPlace = hasTwin && device.at !== undefined ? ` · ${device.at}` : '';
  const detail = place + twinPlace + (device.hasPermission ? '' : t('channel.usb.needsPermission'));
  return (
    <Touchable role="button" onPress={onPress} style={[shared.deviceRow, isActive && shared.deviceRowActive]}>
      <DeviceIcon marked={isActive} />
      <DeviceName name={usbDeviceLabel(device)} detail={detail} />
      {looksLikeUsbTnc(device) && <LikelyTnc />}
      <Text style={[shared.statusText, { color: isActive ? colors.brand700 : colors.neutral700 }]}>
        {t(isChosen ? 'channel.device.chosen' : 'channel.device.tap')}
      </Text>
    </Touchable>
  );
}

const useStyles = makeStyles(() => ({ another: { marginHorizontal: 14, marginBottom: 6 } }));
