import { useMemo } from 'react';
import { useStation } from '../../engine/use-station';
import { useSnapshot } from '../../seam/use-snapshot';
import {
  ASSUMED_LINK,
  type ChannelLink,
  type ChannelTransfer,
  type FileChannel,
  type SendResult,
} from './transfers/channel-transfer';
import type { FileToSend, RadioFilesService, SavedRadioFiles, ShownRadioFiles } from './transfers/radio-files-service';

/** Files by radio as screens see them. */
export interface RadioFilesView {
  /** Null while no file can travel: the feature is off, or the station is starting. */
  readonly runtime: RadioFilesControls | null;
  /** The newest one first. */
  readonly transfers: readonly ChannelTransfer[];
  readonly saved: SavedRadioFiles;
}

export interface RadioFilesControls
  extends Pick<
    RadioFilesService,
    'accept' | 'decline' | 'pause' | 'resume' | 'keepSending' | 'cancel' | 'forget' | 'pieceMap'
  > {
  /** The connected radios that carry files. */
  channels(): readonly FileChannel[];
  /** How fast a channel is. */
  linkFor(channelId: string): ChannelLink;
  send(file: PickedBody): Promise<SendResult>;
}

interface PickedBody extends Pick<FileToSend, 'channelId' | 'to' | 'name' | 'mimeType'> {
  readonly body: Uint8Array;
}

/** The view is a new one whenever something in it has changed. */
export function useRadioFiles(): RadioFilesView {
  const { radioFiles } = useStation();
  const shown = useSnapshot(radioFiles.shown);
  return useMemo(() => radioFilesView(radioFiles, shown), [radioFiles, shown]);
}

function radioFilesView(service: RadioFilesService, { radio, transfers, saved }: ShownRadioFiles): RadioFilesView {
  const runtime = radio && {
    ...service,
    channels: () => radio.channels,
    linkFor: (channelId: string) => radio.links.get(channelId) ?? ASSUMED_LINK,
    send: ({ body, ...file }: PickedBody) =>
      service.send({
        ...file,
        size: body.length,
        read: async (offset, length) => body.subarray(offset, offset + length),
      }),
  };
  return { runtime, transfers, saved };
}
