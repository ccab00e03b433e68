import type { ComponentType } from 'react';
import type { ChannelType } from '../../../links/channels/channel';
import { BleChannelEditor } from '../bluetooth/ble-channel-editor';
import { BluetoothChannelEditor } from '../bluetooth/bluetooth-channel-editor';
import { AudioChannelEditor } from '../sound/audio-channel-editor';
import { AprsIsChannelEditor } from './aprs-is-channel-editor';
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
