import { parseCallsign, parseLine } from '../core';
import { AprsStore } from '../storage/aprs-store';
import { openDatabase } from '../storage/database';
import type { CopyMeta } from '../storage/heard/packet-log';

let opened = 0;

/** A station's store on a new file. */
export async function openTestStore(callsign = 'Q0OWN'): Promise<AprsStore> {
  opened++;
  const store = new AprsStore(await openDatabase(`test-${opened}.db`), { identities: [parseCallsign(callsign)!] });
  await store.open();
  return store;
}

/** A packet as a link delivers it. Over radio unless the meta says otherwise. */
export function received(line: string, at: number, meta: Partial<CopyMeta> = {}) {
  const packet = parseLine(line, at);
  if (!packet) throw new Error(`no packet: ${line}`);
  return [packet, { transportId: 'tnc', isLocalRF: true, receivedAt: at, ...meta }] as const;
}

/** Has a station hear a message, and answers how it was filed. */
export async function hearMessage(store: AprsStore, from: string, text: string, at: number, to = 'Q0OWN') {
  return (await store.ingest(...received(`${from}>APRS::${to.padEnd(9)}:${text}`, at))).inbound;
}
