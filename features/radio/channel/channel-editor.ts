import { useMemo } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { type Channel, type ChannelPatch, channelChange, patchChannel } from '../../../links/channels/channel';

/** What the channel's page gives to the editor of the channel's type, and to the sections that every type has. */
export interface ChannelEditorProps {
  /** As it is stored: another record after each change, wherever it was made. */
  readonly channel: Channel;
  /** Changes fields of this channel and saves them. */
  readonly update: (patch: ChannelPatch) => void;
}

type EditChannels = (channels: readonly Channel[]) => readonly Channel[];

export interface ChannelWriter {
  readonly update: (patch: ChannelPatch) => void;
  /**
   * Changes the whole list, for what concerns other channels too. Resolves when the links follow. The edit works on the
   * newest list, maybe more than once, and never for a channel that has been removed meanwhile.
   */
  readonly edit: (edit: EditChannels) => Promise<void>;
}

/** The one way in which screens change a channel: two quick edits both land, whoever made them. */
export function useChannelWriter(id: string): ChannelWriter {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return useMemo(() => {
    const edit = (change: EditChannels) => updateConfig(channelChange(id, change));
    const update = (patch: ChannelPatch) =>
      detached(
        'channel.update',
        edit((channels) => patchChannel(channels, id, patch)),
      );
    return { edit, update };
  }, [id, updateConfig]);
}
