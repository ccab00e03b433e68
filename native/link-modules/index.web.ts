import type { LinkModules } from './api';

/** On a computer, links are opened by the desktop host or by the browser. */
export const linkModules: LinkModules = {
  ble: null,
  btClassic: null,
  usbSerial: null,
  audioModem: null,
  tcp: () => null,
  requestMicrophone: async () => false,
  requestPairedDevices: async () => true,
  requestScan: async () => true,
};
