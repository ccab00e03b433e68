import type { Channel } from '../../../links/channels/channel';
import { setChannelEnabled } from '../../../links/channels/channel';
import { hasPermission, isAvailable, requestPermission } from '../../../links/sound/audio-modem';
import type { ChannelWriter } from './channel-editor';

/** Switches a channel on or off. An audio modem that may not hear the microphone stays off. */
export async function toggleChannel({ edit }: ChannelWriter, { id, type }: Channel, on: boolean): Promise<void> {
  const needsMicrophone = on && type === 'audio' && isAvailable() && !hasPermission();
  if (needsMicrophone && !(await requestPermission())) return;
  await edit((channels) => setChannelEnabled(channels, id, on));
}
