import { formatCallsign } from '../../../core';
import { itemFirst } from '../../../messaging/part-joining';
import type { RadioFileRecord } from '../../radio-files/file-record';
import type { OutgoingRadioTransfer } from '../../radio-files/pacsat/radio-transfer';
import type { ChannelTransfer } from '../../radio-files/transfers/channel-transfer';
import type { ShownRadioFiles } from '../../radio-files/transfers/radio-files-service';
import type { ConversationRow } from '../conversation/conversation-rows';

/** A file that was exchanged with a station by radio, or is on its way. */
export interface ThreadFile {
  readonly key: string;
  readonly at: number;
  readonly direction: 'in' | 'out';
  /** As long as its transfer is known. */
  readonly live: ChannelTransfer | null;
  /** Once the file is stored. */
  readonly record: RadioFileRecord | null;
}

/** The files exchanged with a station, the oldest first. With `groupSsids` those of its other SSIDs are among them. */
export function threadFilesFor(
  { transfers, saved }: Pick<ShownRadioFiles, 'transfers' | 'saved'>,
  peer: string,
  groupSsids: boolean,
): readonly ThreadFile[] {
  const wanted = filedUnder(peer, groupSsids);
  if (wanted === '') return [];
  const isPeer = (callsign: string) => filedUnder(callsign, groupSsids) === wanted;
  const shown = new Set<string>();
  const liveOf = (transferId: string) => {
    shown.add(transferId);
    return transfers.find(({ transfer }) => transfer.id === transferId) ?? null;
  };

  const received = saved.received.flatMap((record): ThreadFile[] => {
    if (!isPeer(record.from)) return [];
    const live = liveOf(record.transferId);
    const at = live?.transfer.direction === 'in' ? live.transfer.offeredAt : record.receivedAt;
    return [{ key: `in:${record.id}`, at, direction: 'in', live, record }];
  });
  const sent = saved.sent.flatMap((record): ThreadFile[] => {
    const { id, to, accepted = [], sentAt } = record;
    if (!(to !== null && isPeer(to)) && !accepted.some(isPeer)) return [];
    return [{ key: `out:${id}`, at: sentAt, direction: 'out', live: liveOf(id), record }];
  });
  const underWay = transfers.flatMap((live): ThreadFile[] => {
    const { transfer } = live;
    if (shown.has(transfer.id)) return [];
    if (transfer.direction === 'out') {
      const at = transfer.createdAt;
      return partnersOf(transfer).some(isPeer)
        ? [{ key: `out:${transfer.id}`, at, direction: 'out', live, record: null }]
        : [];
    }
    const { id, from, state, offeredAt: at } = transfer;
    return state !== 'done' && isPeer(from) ? [{ key: `in:${id}`, at, direction: 'in', live, record: null }] : [];
  });
  return [...received, ...sent, ...underWay].sort((one, other) => one.at - other.at);
}

/** The name under which a station's files are found: its SSIDs may share a conversation. */
export function filedUnder(callsign: string, groupSsids: boolean): string {
  const name = callsign.trim().toUpperCase();
  return groupSsids ? name.replace(/-\d+$/, '') : name;
}

/** The station that a file was sent to, or those that took one that was sent to everybody. */
export function partnersOf({ target, accepted }: OutgoingRadioTransfer): readonly string[] {
  return target.kind === 'one' ? [formatCallsign(target.to)] : accepted;
}

export interface PlacedFiles {
  /** By the id of the row that they stand above. */
  readonly above: ReadonlyMap<string, readonly ThreadFile[]>;
  readonly below: readonly ThreadFile[];
}

/** Puts each file above the first row that is later. */
export function placeFiles(files: readonly ThreadFile[], rows: readonly ConversationRow[]): PlacedFiles {
  const above = new Map<string, readonly ThreadFile[]>();
  let placed = 0;
  for (const { id, item } of rows) {
    const begin = placed;
    while (placed < files.length && files[placed]!.at < itemFirst(item).createdAt) placed++;
    if (placed > begin) above.set(id, files.slice(begin, placed));
  }
  return { above, below: files.slice(placed) };
}
