import type { ComponentType } from 'react';
import type { ChannelType } from '../../links/channel';
import { AprsIsChannelEditor } from './aprs-is-channel-editor';
import type { ChannelEditorProps } from './channel-editor';
import { NetworkChannelEditor } from './network-channel-editor';

/** The settings of each type of channel, as the channel's page shows them. */
export const CHANNEL_EDITORS: Partial<Readonly<Record<ChannelType, ComponentType<ChannelEditorProps>>>> = {
  'aprs-is': AprsIsChannelEditor,
  network: NetworkChannelEditor,
};
