import { requireOptionalNativeModule } from 'expo';
import type { AudioModemModule, BleModule, BtClassicModule, LinkModules, TcpClient, UsbSerialModule } from './api';
import * as permissions from './permissions';

export const linkModules: LinkModules = {
  ble: requireOptionalNativeModule<BleModule>('AprsBle'),
  btClassic: requireOptionalNativeModule<BtClassicModule>('AprsBtClassic'),
  usbSerial: requireOptionalNativeModule<UsbSerialModule>('AprsUsbSerial'),
  audioModem: requireOptionalNativeModule<AudioModemModule>('AprsAudioModem'),
  tcp: tcpClient,
  ...permissions,
};

/** The library looks for its native half while it loads, and throws where there is none. */
function tcpClient(): TcpClient | null {
  try {
    return require('react-native-tcp-socket');
  } catch {
    return null;
  }
}
