/*
 * Holds one state object in memory, which each change replaces with a new copy, writes to the
 * state file and publishes to the screens. The bytes of files lie apart from it, under keys made
 * from ids, and the store's work on them runs one piece after another through `inOrder`. A new
 * file or partial is listed only once its bytes are stored. While a runtime is set, the published
 * view also carries its channels, links and transfers, and the records of sent files take over the
 * state of their transfers.
 */
import { asError } from '../../../foundation/as-error';
import { detached } from '../../../foundation/detached';
import { noteApp } from '../../../foundation/logs/app-log';
import { Published, type Snapshot } from '../../../seam/service';
import type { OutgoingRadioTransfer } from '../pacsat/radio-transfer';
import { DEFAULT_PHOTO_SIZE } from '../sending/photo-sizes';
import type { ChannelTransfer, KeptTransfer, TransferSnapshot } from './channel-transfer';
import {
  deleteRadioFileBytes,
  partialBytesKey,
  readRadioFileBytes,
  saveRadioFileBytes,
  sentBytesKey,
} from './file-storage';
import type { RadioFiles } from './radio-files-runtime';
import type { ShownRadioFiles } from './radio-files-service';
import {
  type KeptPartial,
  type PhotoSize,
  type RadioFilesState,
  type ReceivedRadioFile,
  readRadioFilesState,
  SENT_KEPT,
  type SentOutcome,
  type SentRadioFile,
  writeRadioFilesState,
} from './radio-files-state';

/**
 * What the station keeps of files by radio, and all that screens see of them. It outlives the engine, whose runtime comes
 * and goes.
 */
export class RadioFilesStore {
  /** The one that runs. */
  runtime: RadioFiles | null = null;
  /**
   * Both go through the `view` getter at the time of the call, so that creating a store reads no
   * file yet.
   */
  readonly shown: Snapshot<ShownRadioFiles> = {
    get: () => this.view.get(),
    subscribe: (changed) => this.view.subscribe(changed),
  };

  /**
   * Undefined selects the default name of the state file.
   */
  private readonly file: string | undefined;
  private loaded: RadioFilesState | null = null;
  private published: Published<ShownRadioFiles> | null = null;
  /** Transfers that ended while their bytes were perhaps still being written. */
  private readonly dropped = new Set<string>();
  /**
   * The end of the queue of file work. It never rejects, or one failure would block all later
   * work.
   */
  private lastFileWork: Promise<unknown> = Promise.resolve();

  constructor(file?: string) {
    this.file = file;
  }

  /** Read when it is first asked for: a browser tab that takes over from another one needs what that one left. */
  radioFilesState(): RadioFilesState {
    this.loaded ??= readRadioFilesState(this.file);
    return this.loaded;
  }

  /**
   * `change` must return a new object and leave the old one alone, as unchanged records are
   * recognised by identity. The new state counts at once, in memory and on screen, even when
   * writing it fails.
   */
  updateRadioFilesState(change: (state: RadioFilesState) => RadioFilesState): void {
    const state = change(this.radioFilesState());
    this.loaded = state;
    try {
      writeRadioFilesState(state, this.file);
    } catch (error) {
      // The next change writes this one as well.
      noteApp('files', `the list of files could not be written: ${asError(error).message}`);
    }
    this.publish();
  }

  /**
   * With null the transfers vanish from view, while the sent records keep what was last known of
   * them.
   */
  setRadioFilesRuntime(runtime: RadioFiles | null): void {
    this.runtime = runtime;
    this.radioTransfersChanged();
  }

  /** Shows how the transfers stand, and remembers it of the files that were sent. */
  radioTransfersChanged(): void {
    // Comes first, because the rows below are read from the published view.
    this.publish();
    const rows = this.shown.get().transfers;
    const { sent } = this.radioFilesState();
    const followed = sent.map((record) => followTransfer(record, rows));
    // An unchanged record comes back as the same object. Without this return each step of a
    // transfer would write the state file.
    if (followed.every((record, place) => record === sent[place])) return;
    this.updateRadioFilesState((state) => ({ ...state, sent: followed }));
  }

  /** What was kept of the file on its way here is deleted first: the disk may have no room for both. */
  saveReceivedBytes(id: string, bytes: Uint8Array): Promise<void> {
    // The queue gives that order: a `dropPartial` called before this has finished its deletion
    // when the write begins. A failed write rejects, and the caller then must not list the file.
    return this.inOrder(() => saveRadioFileBytes(id, bytes));
  }

  /** Its bytes are stored by then. */
  addSavedRadioFile(file: ReceivedRadioFile): void {
    this.updateRadioFilesState((state) => ({ ...state, received: withFirst(file, state.received) }));
  }

  /**
   * Compares the id of the transfer, not that of the record. Once the record is deleted, the
   * answer is false again.
   */
  hasReceived(transferId: string): boolean {
    return this.radioFilesState().received.some((file) => file.transferId === transferId);
  }

  async deleteReceivedRadioFile(id: string): Promise<void> {
    // If the deletion fails, the call rejects and the record stays, so the file can still be
    // deleted later.
    await this.inOrder(() => deleteRadioFileBytes(id));
    this.updateRadioFilesState((state) => ({ ...state, received: without(id, state.received) }));
  }

  /**
   * Returns at once; the record appears when its turn in the queue has come and its bytes are
   * stored.
   */
  addSentRadioFile(file: SentRadioFile, bytes: Uint8Array): void {
    const add = async () => {
      await saveRadioFileBytes(sentBytesKey(file.id), bytes);
      // What falls off the end when this file is put in front: with 50 others listed, the last of
      // them. Their bytes go before their records do.
      const tooMany = withFirst(file, this.radioFilesState().sent).slice(SENT_KEPT);
      for (const { id } of tooMany) await deleteRadioFileBytes(sentBytesKey(id));
      // Built from the state anew, since it may have changed during the awaits above.
      this.updateRadioFilesState((state) => ({ ...state, sent: withFirst(file, state.sent).slice(0, SENT_KEPT) }));
      // The transfer may have moved on while there was no record to follow it.
      this.radioTransfersChanged();
    };
    detached('files.keepSent', this.inOrder(add));
  }

  /**
   * The record goes at once, its bytes when the file work before them is done.
   */
  removeSentRadioFile(id: string): void {
    this.updateRadioFilesState((state) => ({ ...state, sent: without(id, state.sent) }));
    detached(
      'files.dropSent',
      this.inOrder(() => deleteRadioFileBytes(sentBytesKey(id))),
    );
  }

  isAlwaysAccepted(callsign: string): boolean {
    return this.radioFilesState().alwaysAccept.includes(callsign.toUpperCase());
  }

  setAlwaysAccept(callsign: string, on: boolean): void {
    const station = callsign.toUpperCase();
    // Saves a write when nothing would change.
    if (this.isAlwaysAccepted(station) === on) return;
    this.updateRadioFilesState((state) => {
      const others = state.alwaysAccept.filter((accepted) => accepted !== station);
      return { ...state, alwaysAccept: on ? [...others, station] : others };
    });
  }

  savedPhotoSize(): PhotoSize {
    return this.radioFilesState().photoSize ?? DEFAULT_PHOTO_SIZE;
  }

  savePhotoSize(photoSize: PhotoSize): void {
    // Compares with the stored choice, not the default, so choosing the default size explicitly is
    // stored too.
    if (photoSize !== this.radioFilesState().photoSize)
      this.updateRadioFilesState((state) => ({ ...state, photoSize }));
  }

  /** The speed that was measured last on a channel, in bit/s. */
  savedLinkBaud(channelId: string): number | null {
    return this.radioFilesState().links[channelId] ?? null;
  }

  saveLinkBaud(channelId: string, baud: number): void {
    this.updateRadioFilesState((state) => ({ ...state, links: { ...state.links, [channelId]: baud } }));
  }

  /** Keeps an unfinished transfer for the next run. */
  keepPartial(channelId: string, snapshot: TransferSnapshot, withBytes = true): void {
    const { id } = snapshot;
    // A transfer that is kept again after it was dropped counts as alive.
    this.dropped.delete(id);
    const partial = keptPartial(channelId, snapshot);
    // More arrives while it is written.
    const bytes = withBytes ? bytesOf(snapshot).slice() : null;
    const keep = async () => {
      // Dropped while this waited in the queue: nothing needs to be written.
      if (this.dropped.has(id)) return;
      if (bytes) await saveRadioFileBytes(partialBytesKey(id), bytes);
      // Dropped during the write: it must not be listed again. The deletion that `dropPartial`
      // queued removes the bytes just written.
      if (this.dropped.has(id)) return;
      this.updateRadioFilesState((state) => ({ ...state, partials: withFirst(partial, state.partials) }));
    };
    detached('files.keep', this.inOrder(keep));
  }

  dropPartial(id: string): void {
    // The mark is set at once, so that a `keepPartial` still in the queue sees it. The deletion
    // waits behind that write and clears what it left.
    this.dropped.add(id);
    this.updateRadioFilesState((state) => ({ ...state, partials: without(id, state.partials) }));
    detached(
      'files.drop',
      this.inOrder(() => deleteRadioFileBytes(partialBytesKey(id))),
    );
  }

  /** The transfers that an earlier run left unfinished. */
  async loadKeptPartials(): Promise<readonly KeptTransfer[]> {
    const kept: KeptTransfer[] = [];
    for (const partial of this.radioFilesState().partials) {
      try {
        // Waits its turn, so that bytes still being written are complete when they are read.
        const bytes = await this.inOrder(() => readRadioFileBytes(partialBytesKey(partial.id)));
        // A record without bytes can't go on and is dropped. A read that fails leaves the record
        // for a later run.
        if (bytes) kept.push({ channelId: partial.channelId, snapshot: snapshotOf(partial, bytes) });
        else this.dropPartial(partial.id);
      } catch (error) {
        noteApp('files', `could not read back a part-received file: ${asError(error).message}`);
      }
    }
    return kept;
  }

  private get view(): Published<ShownRadioFiles> {
    this.published ??= new Published(this.viewNow());
    return this.published;
  }

  private publish(): void {
    this.view.set(this.viewNow());
  }

  private viewNow(): ShownRadioFiles {
    const { received, sent, alwaysAccept, photoSize } = this.radioFilesState();
    const saved = { received, sent, alwaysAccept, ...(photoSize && { photoSize }) };
    const { runtime } = this;
    if (!runtime) return { radio: null, transfers: [], saved };
    const channels = runtime.channels();
    const transfers = runtime.transfers();
    // A transfer may be on a channel that is no longer offered, and its link is shown too. With
    // tnc offered and transfers on tnc and usb, the map holds tnc and usb, each once.
    const used = [...channels.map(({ id }) => id), ...transfers.map(({ channelId }) => channelId)];
    const links = new Map(used.map((id) => [id, runtime.linkFor(id)]));
    return { radio: { channels, links }, transfers, saved };
  }

  /** Later bytes of a file must not be overtaken by earlier ones, nor by its deletion. */
  private inOrder<Result>(work: () => Promise<Result>): Promise<Result> {
    // Work in the queue must not itself await `inOrder`: it would wait for its own end.
    const done = this.lastFileWork.then(work);
    // The caller still gets the failure through `done`; only the queue passes over it.
    this.lastFileWork = done.catch(() => undefined);
    return done;
  }
}

interface Entry {
  readonly id: string;
}

/**
 * An entry with the same id is replaced and moves to the front: b put into a, b, c gives b, a, c.
 */
function withFirst<E extends Entry>(entry: E, list: readonly E[]): readonly E[] {
  return [entry, ...without(entry.id, list)];
}

function without<E extends Entry>(id: string, list: readonly E[]): readonly E[] {
  return list.filter((entry) => entry.id !== id);
}

/** The record as the transfer of its file stands; the same one where nothing in it has changed. */
function followTransfer(record: SentRadioFile, rows: readonly ChannelTransfer[]): SentRadioFile {
  const transfer = rows.find((row) => row.transfer.id === record.id)?.transfer;
  // Also holds when no transfer was found, so a forgotten one leaves its last outcome in the
  // record.
  if (transfer?.direction !== 'out') return record;
  const outcome = outcomeOf(transfer);
  const { accepted = [], confirmed = [] } = record;
  // Missing lists count as empty, and the order of callsigns matters.
  const isSame =
    outcome === record.outcome &&
    transfer.accepted.join() === accepted.join() &&
    transfer.completed.join() === confirmed.join();
  return isSame ? record : { ...record, outcome, accepted: transfer.accepted, confirmed: transfer.completed };
}

function outcomeOf({ state }: OutgoingRadioTransfer): SentOutcome | null {
  return state === 'offering' || state === 'sending' || state === 'paused' ? null : state;
}

function bytesOf(snapshot: TransferSnapshot): Uint8Array {
  // Only an outgoing snapshot has a `kind`; the functions below tell the two apart in the same
  // way.
  return 'kind' in snapshot ? snapshot.file : snapshot.data;
}

/**
 * Takes the bytes out, as the record goes into the JSON state file; `snapshotOf` puts them back.
 */
function keptPartial(channelId: string, snapshot: TransferSnapshot): KeptPartial {
  if ('kind' in snapshot) {
    const { file: _, ...kept } = snapshot;
    return { ...kept, channelId };
  }
  const { data: _, ...kept } = snapshot;
  return { ...kept, channelId };
}

function snapshotOf({ channelId: _, ...partial }: KeptPartial, bytes: Uint8Array): TransferSnapshot {
  return 'kind' in partial ? { ...partial, file: bytes } : { ...partial, data: bytes };
}
