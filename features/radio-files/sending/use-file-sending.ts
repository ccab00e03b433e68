/*
 * Holds the state of the send form and does the sending. The picked file, the chosen radio and the
 * typed recipient together decide canSend, and send hands them to the runtime as one transfer. A
 * refusal or a thrown error becomes the error of the picking and leaves the form as it was; after
 * a success the pick is dropped and onSent is called.
 */
import { useState } from 'react';
import { formatCallsign, parseCallsign } from '../../../core';
import { useStation } from '../../../engine/use-station';
import { asError } from '../../../foundation/as-error';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { noteApp } from '../../../foundation/logs/app-log';
import type { MessageKey } from '../../../i18n/catalog';
import { useOneAction } from '../../../ui';
import { MAX_FILE_BODY } from '../pacsat/pacsat-timing';
import { ASSUMED_LINK, type ChannelLink, type FileChannel, type SendRefusal } from '../transfers/channel-transfer';
import type { PhotoSize } from '../transfers/radio-files-state';
import type { RadioFilesView } from '../use-radio-files';
import { type FilePicking, type Picked, usePickedFile } from './use-picked-file';

/**
 * Keyed by every SendRefusal, so a new refusal without a text doesn't compile.
 */
const REFUSALS: Readonly<Record<SendRefusal, MessageKey>> = {
  callsign: 'files.refused.callsign',
  held: 'files.refused.held',
  channel: 'files.refused.channel',
  'too-big': 'files.refused.tooBig',
};

/** The form that sends a file. */
export interface FileSending {
  readonly picking: FilePicking;
  /** The next photo starts in that size as well. */
  readonly choosePhotoSize: (size: PhotoSize) => void;
  readonly channels: readonly FileChannel[];
  /** The radio that the file will take; null where there is none. */
  readonly channelId: string | null;
  readonly chooseChannel: (id: string) => void;
  readonly link: ChannelLink;
  readonly toAll: boolean;
  readonly setToAll: (toAll: boolean) => void;
  /** As it is typed. */
  readonly recipient: string;
  readonly setRecipient: (text: string) => void;
  readonly canSend: boolean;
  readonly sending: boolean;
  readonly send: () => void;
}

/** `onSent` hears of it once the file is among the transfers. */
export function useFileSending({ runtime, saved }: RadioFilesView, to: string, onSent: () => void): FileSending {
  const t = useT();
  const { radioFiles } = useStation();
  const picking = usePickedFile(saved.photoSize);
  // `to` only gives the starting values; a later change of it leaves both states alone. A blank
  // one starts the form with everyone as addressee, 'Q1ABC' with that one station.
  const [recipient, setRecipient] = useState(to);
  const [toAll, setToAll] = useState(to.trim() === '');
  const channels = runtime?.channels() ?? [];
  const [channelId, chooseChannel] = useChannel(channels);
  const action = useOneAction<'send'>();

  const { picked } = picking;
  const station = parseCallsign(recipient.trim().toUpperCase());
  // A photo being shrunk already has a file, but not yet the copy that will go out, so sending
  // waits for it.
  const isReady = picked !== null && picked.kind !== 'shrinking' && picked.file.onAir <= MAX_FILE_BODY;
  const canSend = isReady && channelId !== null && (toAll || station !== null);

  async function send() {
    // canSend is built from constants, which lets TypeScript treat picked and channelId as not
    // null past this line.
    if (!canSend || !runtime) return;
    const { name, mimeType, bytes } = picked.file;
    // Written anew from the parsed callsign, so blanks and small letters from the field don't
    // reach the runtime. Null means everyone.
    const addressee = toAll || !station ? null : formatCallsign(station);
    try {
      const sent = await runtime.send({ channelId, body: bytes, name, mimeType, to: addressee });
      if ('refused' in sent) {
        picking.setError(t(REFUSALS[sent.refused]));
        return;
      }
      noteCopy(picked);
      // Only now, as a refusal or an error must keep the file for another try.
      picking.clear();
      onSent();
    } catch (error) {
      picking.setError(asError(error).message);
    }
  }

  return {
    picking,
    choosePhotoSize(size) {
      // The form changes at once, and the saving runs on its own without holding it up.
      picking.chooseSize(size);
      detached('files.photoSize', radioFiles.savePhotoSize(size));
    },
    channels,
    channelId,
    chooseChannel,
    link: channelId === null || !runtime ? ASSUMED_LINK : runtime.linkFor(channelId),
    toAll,
    setToAll,
    recipient,
    setRecipient,
    canSend,
    sending: action.busy !== null,
    send: () => detached('files.send', action.run('send', send)),
  };
}

/** The chosen radio stays chosen while it is connected, whichever others come and go. */
function useChannel(channels: readonly FileChannel[]) {
  const [chosen, choose] = useState<string | null>(null);
  // A choice that is no longer listed gives way to the first radio, or to null when the list is
  // empty.
  const channelId = channels.some(({ id }) => id === chosen) ? chosen : (channels[0]?.id ?? null);
  // Set while rendering, so React runs the hook again at once, and with both ids equal it settles.
  // As the replacement is stored, a radio that was lost and returns isn't chosen again: with a and
  // b listed and b chosen, losing b moves the choice to a, where it stays.
  if (channelId !== chosen) choose(channelId);
  return [channelId, choose] as const;
}

/**
 * Logs only when a smaller copy goes out. If the chosen entry is the original itself, there is
 * nothing to compare.
 */
function noteCopy(picked: Picked): void {
  if (picked.kind !== 'photo') return;
  const copy = picked.sizes.find(({ size }) => size === picked.chosen);
  const photo = picked.sizes.find(({ size }) => size === 'original');
  if (!copy || !photo || copy === photo) return;
  const { size, file, width, height } = copy;
  const bytes = `${file.bytes.length} bytes of ${photo.file.bytes.length}`;
  noteApp('files', `sending ${size} copy of ${photo.file.name}: ${width}x${height}, ${bytes}`);
}
