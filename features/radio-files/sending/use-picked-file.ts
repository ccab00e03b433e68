/*
 * Picks a file and readies it for sending: it works out the size on the air and, for a photo,
 * makes smaller copies to choose from. The pick goes from null to 'file', or to 'shrinking' and
 * from there to 'photo', or to 'file' when no copy is worth offering. All this takes time, so each
 * newly picked file aborts the signal of the one before, and work checks its signal before it
 * shows a result.
 */
import { useEffect, useRef, useState } from 'react';
import { asError } from '../../../foundation/as-error';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { noteApp } from '../../../foundation/logs/app-log';
import { isShrinkablePhoto } from '../file-names';
import { pickRadioFile } from '../file-sharing';
import { MAX_UNPACKED } from '../pacsat/pacsat-timing';
import { radioBody } from '../pacsat/radio-body';
import { packAhead, radioCodec } from '../transfers/file-codec';
import type { PhotoSize } from '../transfers/radio-files-state';
import { DEFAULT_PHOTO_SIZE, SMALLER_SIZES, startingSize, worthOffering } from './photo-sizes';
import { canShrinkPhotos, shrinkPhoto } from './shrink-photo';

/** A file that is ready to be sent. */
export interface PickedRadioFile extends LocalFile {
  /** What it takes on the air, in bytes. */
  readonly onAir: number;
}

interface LocalFile {
  readonly name: string;
  readonly mimeType: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly uri?: string;
}

export interface SizedPhoto {
  readonly size: PhotoSize;
  readonly file: PickedRadioFile;
  readonly width: number;
  readonly height: number;
}

/** What the operator has picked. A photo comes in several sizes, of which one is chosen. */
export type Picked =
  | { readonly kind: 'file'; readonly file: PickedRadioFile }
  | { readonly kind: 'shrinking'; readonly file: PickedRadioFile }
  | {
      readonly kind: 'photo';
      /** The chosen one. */
      readonly file: PickedRadioFile;
      readonly chosen: PhotoSize;
      /** The smallest one first, the photo itself last. */
      readonly sizes: readonly SizedPhoto[];
    };

export interface FilePicking {
  readonly picked: Picked | null;
  /** A file is being read. */
  readonly reading: boolean;
  readonly error: string | null;
  readonly setError: (text: string | null) => void;
  readonly pick: () => void;
  readonly chooseSize: (size: PhotoSize) => void;
  /** Lets go of it. */
  readonly clear: () => void;
}

/** The file that the operator is about to send. Photos start in the size that was chosen last. */
export function usePickedFile(lastSize: PhotoSize = DEFAULT_PHOTO_SIZE): FilePicking {
  const t = useT();
  const [picked, setPicked] = useState<Picked | null>(null);
  const [reading, setReading] = useState(false);
  const [error, setError] = useState<string | null>(null);
  /** What is still made of an earlier file is no longer wanted. */
  const wanted = useRef(new AbortController());
  // The ref is read on unmount, not on mount, so the controller that is aborted is the latest one.
  useEffect(() => () => wanted.current.abort(), []);

  // Ends the earlier work and returns the signal for the new one. The caller has to keep that
  // signal, since wanted.current will belong to the next pick by the time it is checked.
  function startAnew(): AbortSignal {
    wanted.current.abort();
    wanted.current = new AbortController();
    return wanted.current.signal;
  }

  async function pick() {
    setError(null);
    try {
      const file = await pickRadioFile(MAX_UNPACKED);
      // Without a file the earlier pick and its running work stay as they are, which is why
      // startAnew comes after this line.
      if (!file) return;
      const over = startAnew();
      // The earlier pick goes as well, so the refusal doesn't stand beside another file that could
      // still be sent.
      if ('tooBig' in file) {
        noteApp('files', `picked ${file.name} (${file.size} bytes): too big to read in, refused`);
        setPicked(null);
        setError(t('files.refused.tooBig'));
        return;
      }
      setReading(true);
      const prepared = await prepare(file);
      // Another pick or clear() came in between, and its state must not be overwritten.
      if (over.aborted) return;
      const isPhoto = isShrinkablePhoto(file.mimeType) && canShrinkPhotos();
      setPicked({ kind: isPhoto ? 'shrinking' : 'file', file: prepared });
      // Not awaited, so `reading` ends here while the photo is shown as 'shrinking' until its
      // sizes are there.
      if (isPhoto) detached('files.shrink', offerSizes(prepared, over));
    } catch (problem) {
      setError(asError(problem).message);
    } finally {
      setReading(false);
    }
  }

  async function offerSizes(original: PickedRadioFile, over: AbortSignal) {
    const sizes = await sizesOf(original, over);
    if (over.aborted) return;
    const chosen = startingSize(
      lastSize,
      sizes.map(({ size }) => size),
    );
    // The original stands in if the starting size isn't among those on offer.
    const file = sizes.find(({ size }) => size === chosen)?.file ?? original;
    // The original is always in the list, so a length of 1 means that no copy is worth offering
    // and the photo goes on as a plain file.
    setPicked(sizes.length > 1 ? { kind: 'photo', file, chosen, sizes } : { kind: 'file', file: original });
  }

  return {
    picked,
    reading,
    error,
    setError,
    pick: () => detached('files.pick', pick()),
    chooseSize(chosen) {
      // Does nothing unless a photo's sizes are known and this one is among them. `chosen` and
      // `file` change together, because `file` is what gets sent.
      const choice = picked?.kind === 'photo' && picked.sizes.find(({ size }) => size === chosen);
      if (choice) setPicked({ ...picked, chosen, file: choice.file });
    },
    clear() {
      // No work follows here; it is called for the abort, without which a running shrink would
      // bring the cleared pick back.
      startAnew();
      setPicked(null);
      setError(null);
    },
  };
}

async function prepare(file: LocalFile): Promise<PickedRadioFile> {
  await packAhead(file.bytes);
  // Measured on the body that radioBody builds from these bytes, not estimated.
  return { ...file, onAir: radioBody(file.bytes, radioCodec).bytes.length };
}

/** The smaller copies of a photo that save something, and the photo itself. */
async function sizesOf(original: PickedRadioFile, over: AbortSignal): Promise<readonly SizedPhoto[]> {
  const sizes: SizedPhoto[] = [];
  // The sides of the photo itself are learned from a copy. If none could be made they stay 0,
  // which doesn't show, as offerSizes then drops the list.
  let source = { width: 0, height: 0 };
  for (const size of SMALLER_SIZES) {
    const copy = await shrinkPhoto(original, size);
    // The list is incomplete from here on, but offerSizes checks the same signal and discards it.
    if (over.aborted) break;
    if (!copy) continue;
    const { file, width, height } = copy;
    source = { width: copy.sourceWidth, height: copy.sourceHeight };
    if (!worthOffering(size, { ...source, bytes: original.bytes.length }, file.bytes.length)) continue;
    sizes.push({ size, file: await prepare(file), width, height });
  }
  return [...sizes, { size: 'original', file: original, ...source }];
}
