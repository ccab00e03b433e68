import { utf8Encode } from '../../core';
import type { SqlDatabase } from '../sql';
import { numberOf, textOf } from '../sql-values';
import { findSameMessage } from '../sync/message-matches';
import type { BackupMessage } from './backup-file';
import { callsignText, contentKey, partiesOf } from './backup-messages';
import { tablePages } from './table-pages';

const COLUMNS = 'id, direction, thread_id, own_call, own_ssid, peer_call, peer_ssid, created_at, text';

/** Tells which messages of a backup this device has already, whatever id each of the two gave them. */
export class MessagesHere {
  private readonly database: SqlDatabase;
  private readonly contents = new Set<string>();
  /**
   * The ids and texts on the device: whether it has a message that shares neither with any needn't be asked, which would
   * take longer than filing it.
   */
  private readonly traces = new Set<string>();

  private constructor(database: SqlDatabase) {
    this.database = database;
  }

  static async read(database: SqlDatabase): Promise<MessagesHere> {
    const here = new MessagesHere(database);
    for await (const rows of tablePages(database, 'messages', COLUMNS)) {
      for (const row of rows) {
        const text = textOf(row.text);
        here.contents.add(
          contentKey({
            direction: row.direction === 'out' ? 'out' : 'in',
            threadId: textOf(row.thread_id),
            own: callsignText(row.own_call, row.own_ssid),
            peer: callsignText(row.peer_call, row.peer_ssid),
            createdAt: numberOf(row.created_at),
            text,
          }),
        );
        here.traces.add(textOf(row.id)).add(sevenBits(text));
      }
    }
    return here;
  }

  /** One that isn't here is filed by whoever asks, so that the next one with its content is. */
  async has(message: BackupMessage): Promise<boolean> {
    const content = contentKey(message);
    if (this.contents.has(content)) return true;
    this.contents.add(content);
    const mayBeHere = this.traces.has(message.id) || this.traces.has(sevenBits(message.text));
    return mayBeHere && (await this.hasAllTheSame(message));
  }

  /** It was heard at another moment, or has moved to another conversation since. */
  private async hasAllTheSame(message: BackupMessage): Promise<boolean> {
    const { peer, own } = partiesOf(message);
    const parties = { peerCall: peer.call, peerSsid: peer.ssid, ownCall: own.call, ownSsid: own.ssid };
    return (await findSameMessage(this.database, message.id, { ...message, ...parties })) !== undefined;
  }
}

/** The same for a text and for its copy from a TNC that cuts the eighth bit off. */
function sevenBits(text: string): string {
  return utf8Encode(text).replace(/[^\0-\x7f]/g, (byte) => String.fromCharCode(byte.charCodeAt(0) & 0x7f));
}
