/*
 * Pushes packets through a hub from two links whose streams are bare listener sets, so no socket
 * takes part in the timing. Each packet arrives once as KISS bytes and once as a line, and has to
 * come out as one packet and one copy, or the run fails. A second's batch is built before its
 * clock starts, and the driven time moves on after it stops.
 */
import { type Frame, frameToAx25, kissEncode, parseTnc2 } from '../core';
import { AprsIsTransport, type LineStream } from '../links/aprs-is/aprs-is-transport';
import { KissTransport } from '../links/kiss-transport';
import { ListenerSet } from '../links/listener-set';
import type { ByteStream } from '../links/streams/byte-stream';
import { TransportHub } from '../links/transport-hub';
import { DrivenTime } from '../test/driven-time';
import { trafficLines } from '../test/traffic';

const FRAMES_A_SECOND = 50_000;
/** Long enough for the first packets to be forgotten again. */
const SECONDS = 40;

/**
 * A TNC and an APRS-IS server bring the same packets, 50,000 copies a second by the station's clock. Tells how long a
 * second's worth takes, from the bytes and lines of the links to the hub's listeners.
 */
export default async function (): Promise<void> {
  const time = new DrivenTime();
  const bytes = new ListenerSet<[Uint8Array]>();
  const lines = new ListenerSet<[string]>();
  // What both streams share: opening and closing do nothing, and the answer to a close listener is
  // an empty way to remove it.
  const idle = { open: async () => {}, close: async () => {}, onClose: () => () => {} };
  const byteStream: ByteStream = { ...idle, write: async () => {}, onData: (listener) => bytes.add(listener) };
  const lineStream: LineStream = { ...idle, writeLine: async () => {}, onLine: (listener) => lines.add(listener) };
  const hub = new TransportHub({ timing: time });
  hub.add(new KissTransport('tnc', () => byteStream, { timing: time }));
  hub.add(new AprsIsTransport('is', () => lineStream, { callsign: 'N1CALL', timing: time }));
  let packets = 0;
  let copies = 0;
  hub.onFrame(() => packets++);
  hub.onProvenance(() => copies++);
  await hub.connectAll();

  const templates = trafficLines(1, 10_000).flatMap(asFrame);
  const secondsTaken: number[] = [];
  let made = 0;
  for (let second = 0; second < SECONDS; second++) {
    // Half as many packets as frames, because each packet becomes two: 25,000 packets make 50,000
    // frames.
    const batch = Array.from({ length: FRAMES_A_SECOND / 2 }, () => {
      const frame = templates[made % templates.length]!;
      // The templates come round again, so a running number makes each payload unique. Without it
      // a later packet could pass for a copy of an earlier one, and the counts at the end would
      // not match.
      const payload = `${frame.payload} ${made++}`;
      const kiss = kissEncode(frameToAx25({ ...frame, payload }));
      // Keeps the header up to the first colon and adds the gateway's part: N1ABC>APRS becomes
      // N1ABC>APRS,qAR,GATE before the payload, which is the same as in the KISS frame.
      return { kiss, line: `${frame.raw.slice(0, frame.raw.indexOf(':'))},qAR,GATE:${payload}` };
    });
    const start = performance.now();
    for (const { kiss, line } of batch) {
      bytes.tell(kiss);
      lines.tell(line);
    }
    secondsTaken.push((performance.now() - start) / 1000);
    // Moves the station's clock by the second the batch stands for, so that over the run old
    // packets can be forgotten.
    time.sleep(1000);
  }
  if (packets !== made || copies !== made) throw new Error(`${made} packets became ${packets} with ${copies} copies`);

  const total = secondsTaken.reduce((sum, seconds) => sum + seconds);
  const rate = Math.round((2 * made) / total).toLocaleString('en');
  const slowest = Math.round(1000 * Math.max(...secondsTaken));
  console.log(`hub: ${rate} frames a second; the slowest ${FRAMES_A_SECOND.toLocaleString('en')} took ${slowest} ms`);
}

/** Only what a radio can carry. */
function asFrame(line: string): Frame[] {
  const parsed = parseTnc2(line);
  if (!parsed.ok) return [];
  // An AX.25 frame has room for eight digipeaters, so a longer path is cut.
  const frame = { ...parsed.value.frame, path: parsed.value.frame.path.slice(0, 8) };
  try {
    // Called only to see whether it throws. A line that cannot be encoded is dropped here and
    // cannot stop the measured run.
    frameToAx25(frame);
    return [frame];
  } catch {
    return [];
  }
}
