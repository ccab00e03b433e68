import type { ComponentType } from 'react';
import type { ChannelType } from '../../links/channel';
import { AprsIsChannelEditor } from './aprs-is-channel-editor';
import { AudioChannelEditor } from './audio-channel-editor';
import { BleChannelEditor } from './ble-channel-editor';
import { BluetoothChannelEditor } from './bluetooth-channel-editor';
import type { ChannelEditorProps } from './channel-editor';
import { NetworkChannelEditor } from './network-channel-editor';
import { UsbChannelEditor } from './usb-channel-editor';

/** The settings of each type of channel, as the channel's page shows them. */
export const CHANNEL_EDITORS: Readonly<Record<ChannelType, ComponentType<ChannelEditorProps>>> = {
  'aprs-is': AprsIsChannelEditor,
  bluetooth: BluetoothChannelEditor,
  ble: BleChannelEditor,
  usb: UsbChannelEditor,
  audio: AudioChannelEditor,
  network: NetworkChannelEditor,
};
