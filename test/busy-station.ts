import { parseCallsign, parseLine } from '../core';
import { AprsStore } from '../storage';
import { openDatabase } from '../storage/database';
import { traffic } from './traffic';

/** A program that files packets as fast as it can until somebody kills it. Writes a word once it is well under way. */
const store = new AprsStore(await openDatabase('killed.db'), { identities: [parseCallsign('Q0OWN')!] });
await store.open();
const filedBefore = await store.packets.count();
let filed = 0;
for (const { line } of traffic(filedBefore)) {
  filed++;
  const receivedAt = Date.now();
  const message = `Q0ABC>APRS::Q0OWN    :number ${filed} after ${filedBefore}`;
  const packet = parseLine(filed % 5 === 0 ? message : line, receivedAt);
  if (packet) await store.ingest(packet, { transportId: 'aprs-is', isLocalRF: false, receivedAt });
  if (filed === 100) process.stdout.write('busy');
}
