/*
 * Joins one store to its two users: the engine, which runs the transfers, and the windows, which
 * show and steer them. The feature builds a runtime whose callbacks read and write the store,
 * gives it the transfers kept from an earlier run, and then sets it in the store. The service
 * looks the runtime up there on each call, so it outlasts engines that start and stop. A file to
 * send is checked, read and packed before the runtime gets it, and is recorded only if the runtime
 * takes it.
 */
import type { RadioFilesFeature } from '../../../engine/features/radio-files';
import { t } from '../../../foundation/locale/language';
import { timeOfDay } from '../../../foundation/time/timing';
import { MAX_UNPACKED } from '../pacsat/pacsat-timing';
import type { IncomingRadioTransfer, IncomingState, OutgoingState } from '../pacsat/radio-transfer';
import { sendOutcomeNotice } from '../transfer-texts';
import type { ChannelTransfer } from './channel-transfer';
import { packAhead, radioCodec } from './file-codec';
import { radioFileUri } from './file-storage';
import { offersToDismiss } from './offer-sweep';
import { RadioFiles } from './radio-files-runtime';
import type { FileToSend, RadioFilesService } from './radio-files-service';
import { RadioFilesStore } from './radio-files-store';

/**
 * Paused, stalled or ended transfers don't count as movement.
 */
const MOVING: ReadonlySet<IncomingState | OutgoingState> = new Set(['offering', 'sending', 'receiving']);

/** What crosses from a window at a time. */
const READ_STEP = 256 * 1024;

/**
 * Both sides must share this one, since the service reaches the runtime only through it.
 */
const store = new RadioFilesStore();
export const radioFilesFeature = radioFilesFeatureWith(store);
export const radioFilesService = radioFilesServiceWith(store);

/** What the engine runs. */
export function radioFilesFeatureWith(store: RadioFilesStore): RadioFilesFeature {
  return {
    async start({ onOffer, onAutoAccepted, onSendOutcome, onChange, ...deps }, over) {
      // The store goes first, so that whoever hears of the change from the engine already finds it
      // in `shown`.
      const changed = () => {
        store.radioTransfersChanged();
        onChange();
      };
      const runtime = new RadioFiles({
        ...deps,
        codec: radioCodec,
        // Asked of the store each time, so a change of the list holds for the running engine too.
        alwaysAccept: (callsign) => store.isAlwaysAccepted(callsign),
        isReceived: (transferId) => store.hasReceived(transferId),
        onOffer: (offer) => incoming(offer, onOffer),
        onAutoAccepted: (offer) => incoming(offer, onAutoAccepted),
        onSendOutcome(row, outcome) {
          // Some outcomes give no notice, and the engine then hears nothing.
          const notice = sendOutcomeNotice(t, row, outcome);
          if (notice) onSendOutcome(notice);
        },
        onChange: changed,
        linkBaud: (channelId) => store.savedLinkBaud(channelId),
        onLinkMeasured: (channelId, baud) => store.saveLinkBaud(channelId, baud),
        keepPartial: (channelId, snapshot, withBytes) => store.keepPartial(channelId, snapshot, withBytes),
        dropPartial: (id) => store.dropPartial(id),
      });
      const kept = await store.loadKeptPartials();
      // The engine may have been told to stop while the kept files were read. A runtime set now
      // would show transfers that nobody runs.
      if (!over.aborted) {
        runtime.start(kept);
        store.setRadioFilesRuntime(runtime);
      }
      // Which radios can take a file shows beside the transfers.
      const endFollowing = deps.hub.onTransportStateChange(() => store.radioTransfersChanged());
      return {
        tick: () => runtime.tick(),
        offersToDismiss: (notified, now) => offersToDismiss(notified, runtime.transfers(), now),
        isMoving: () => runtime.transfers().some(({ transfer }) => MOVING.has(transfer.state)),
        stop() {
          endFollowing();
          // A later start may have set its own runtime by now, which must stay. Clearing comes
          // before the stop, so that changes during the stop no longer reach the sent records.
          if (store.runtime === runtime) store.setRadioFilesRuntime(null);
          runtime.stop();
        },
      };
    },

    async save({ id: transferId, savedId: id, body, name, mimeType, from, toAll, receivedAt, channelId }) {
      // If this fails, no record is added. The bytes lie under `savedId`, while the transfer's id
      // goes into the record for `hasReceived`.
      await store.saveReceivedBytes(id, body);
      const { length: size } = body;
      store.addSavedRadioFile({ id, name, mimeType, size, from, toAll, receivedAt, channelId, transferId });
    },
  };
}

/** What windows use. */
export function radioFilesServiceWith(store: RadioFilesStore): RadioFilesService {
  return {
    shown: store.shown,

    async send({ read, size, ...file }) {
      // Checked before any byte is read, so a file that can't go costs no reading. A size of
      // exactly `MAX_UNPACKED` still passes.
      const refused = size > MAX_UNPACKED ? 'too-big' : refusal(store, file.channelId);
      if (refused) return { refused };
      const body = await readWhole(size, read);
      await packAhead(body);
      // Looked up again, because the engine may have stopped during the reading and packing; the
      // answer is then the same refusal as without a radio.
      const sent = store.runtime?.send({ ...file, body }) ?? { refused: 'channel' };
      // The record takes the transfer's id, by which the store later finds the transfer and
      // follows its outcome.
      if ('id' in sent)
        store.addSentRadioFile({ ...file, id: sent.id, size, sentAt: timeOfDay(), outcome: null }, body);
      return sent;
    },

    // Without a runtime this and the calls below it up to `pieceMap` do nothing, and `pieceMap`
    // gives an empty list.
    accept: async (id) => store.runtime?.accept(id),
    decline: async (id) => store.runtime?.decline(id),
    pause: async (id) => store.runtime?.pause(id),
    resume: async (id) => store.runtime?.resume(id),
    keepSending: async (id) => store.runtime?.keepSending(id),
    cancel: async (id) => store.runtime?.cancel(id),
    forget: async (id) => store.runtime?.forget(id),
    pieceMap: async (id, cells) => store.runtime?.pieceMap(id, cells) ?? [],

    setAlwaysAccept: async (callsign, on) => store.setAlwaysAccept(callsign, on),
    savePhotoSize: async (size) => store.savePhotoSize(size),
    // Resolves when the bytes are gone, whereas `removeSent` doesn't wait for them.
    deleteReceived: (id) => store.deleteReceivedRadioFile(id),
    removeSent: async (id) => store.removeSentRadioFile(id),
    address: radioFileUri,
  };
}

function refusal({ runtime }: RadioFilesStore, channelId: string) {
  return runtime ? runtime.refusal(channelId, 0) : 'channel';
}

function incoming({ transfer }: ChannelTransfer, tell: (file: IncomingRadioTransfer) => void): void {
  // The check also narrows the type, as `tell` takes incoming transfers only.
  if (transfer.direction === 'in') tell(transfer);
}

/**
 * A file of 600 KiB is asked for in pieces of 262144, 262144 and 90112 bytes. With a size of 0
 * nothing is asked for and the result is empty.
 */
async function readWhole(size: number, read: FileToSend['read']): Promise<Uint8Array> {
  const body = new Uint8Array(size);
  for (let at = 0; at < size; ) {
    const piece = await read(at, Math.min(READ_STEP, size - at));
    // An empty piece would leave `at` where it is, and the loop would never end.
    if (piece.length === 0) throw new Error(`the file ended after ${at} of ${size} bytes`);
    body.set(piece, at);
    // Moves on by what came, not by what was asked for, so a shorter piece leaves no gap.
    at += piece.length;
  }
  return body;
}
