/*
 * Runs one child process per opened receiver and turns its output into events for the station.
 * Bytes from the process go through that receiver's own GarminReader, which yields product names
 * and NMEA text. The map of receivers also records which ones are still wanted, and that decides
 * whether an ended process is reported as an error.
 */
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { once } from 'node:events';
import { bytesToBase64 } from '../../foundation/base64';
import { type CommandGroup, type EmitEvent, forStation } from '../command';
import { WINDOWS_GARMIN } from '../garmin-driver';
import { GARMIN_REQUESTS, GarminReader } from '../garmin-protocol';

const ANSWER_MS = 15_000;

/** Garmin's receivers without a serial port. What they send reaches the station as NMEA sentences. */
export function garminCommands(emit: EmitEvent, driver = WINDOWS_GARMIN): CommandGroup {
  const receivers = new Map<number, ChildProcessWithoutNullStreams>();
  let lastId = 0;

  async function open(number: number): Promise<number> {
    // The port number is a place in a list that is made anew at each call, counted from one. Zero,
    // a number past the end or text that is no number finds nothing and is refused below.
    const device = (await driver.list())[number - 1];
    if (device === undefined) throw new Error('The receiver is not plugged in.');
    const receiver = driver.open(device, GARMIN_REQUESTS);
    const reader = new GarminReader();
    const id = ++lastId;
    receivers.set(id, receiver);
    // Attached before the wait for an answer, so the first bytes are parsed and not just noticed.
    receiver.stdout.on('data', (bytes: Buffer) => {
      try {
        for (const saying of reader.push(bytes)) {
          if (saying.kind === 'product') emit('garmin-device', { id, product: saying.name });
          else emit('garmin-data', { id, data: bytesToBase64(Buffer.from(saying.nmea)) });
        }
      } catch {
        receiver.kill();
      }
    });
    // Node throws an error event that nobody listens to, which would end the whole host.
    for (const part of [receiver, receiver.stdin]) {
      part.on('error', () => {
        // Then it ends, which is told.
      });
    }
    if (!(await answers(receiver))) {
      // No close listener is attached yet, so a failed opening is told by the rejection alone,
      // without a garmin-closed event.
      receivers.delete(id);
      receiver.kill();
      throw new Error('The receiver does not answer, or another program uses it.');
    }
    receiver.on('close', () => {
      const wasWanted = receivers.delete(id);
      emit('garmin-closed', { id, error: wasWanted ? 'The receiver was unplugged.' : null });
    });
    return id;
  }

  // Takes the id out of the map before the process ends. The close listener then finds nothing to
  // delete and reports null instead of an unplugged receiver. An id that is already gone does
  // nothing.
  function close(id: number): void {
    const receiver = receivers.get(id);
    receivers.delete(id);
    receiver?.stdin.end();
  }

  return {
    commands: {
      garmin_list: forStation(async () => (await driver.list()).map((_, index) => ({ port: `garmin:${index + 1}` }))),
      garmin_open: forStation((args) => open(Number(args.text('port').replace('garmin:', '')))),
      garmin_close: forStation((args) => close(args.integer('id', 1, lastId))),
    },
    stop() {
      for (const id of [...receivers.keys()]) close(id);
    },
  };
}

/** Whether the receiver says something before its program ends or the user has waited long enough. */
async function answers(receiver: ChildProcessWithoutNullStreams): Promise<boolean> {
  // At the timeout both waits reject, and the catch makes that false. A process that could not be
  // started also ends up there, because once rejects on an error event.
  const signal = AbortSignal.timeout(ANSWER_MS);
  const said = once(receiver.stdout, 'data', { signal }).then(() => true);
  const ended = once(receiver, 'close', { signal }).then(() => false);
  return Promise.race([said, ended]).catch(() => false);
}
