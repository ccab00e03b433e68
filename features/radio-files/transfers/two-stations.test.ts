/*
 * Runs two complete stations in one process and sends a file from one to the other over radios
 * that are wired together. Each runtime has freshly loaded modules, and both share one driven
 * clock that the test moves on in steps. Halfway through, both stations stop and start again on
 * their own databases, after which the transfer has to continue from what was kept. Whoever
 * extends this must join the radios after each start, since the wiring belongs to the station
 * objects.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { KissTransport } from '../../../links/kiss-transport';
import type { DrivenStation } from '../../../test/driven-station';
import { DrivenTime, settled } from '../../../test/driven-time';

// Each device loads the whole station anew, which takes a busy machine half a minute.
vi.setConfig({ testTimeout: 180_000 });

const CHANNEL = 'tnc';

// Covers the whole path: offer, acceptance, partial arrival, restart, resumption, confirmation and
// the stored copy.
test('a window has its station send a file, which arrives although both stations are started again', async () => {
  const time = new DrivenTime();
  // The runtimes are made one after the other, so that each reset of the modules comes before the
  // imports that belong to it.
  const [sending, receiving] = [await newRuntime('Q1AAA', time), await newRuntime('Q2BBB', time)];
  let [sender, receiver] = [await sending.start(), await receiving.start()];
  // Moves the shared clock by half a second, then waits until the sockets have delivered
  // everything, and only then asks again. Without that wait the clock could outrun frames still
  // under way. Only the test's timeout ends it when the condition never comes true.
  const goOnUntil = async (isSo: () => boolean) => {
    while (!isSo()) {
      await time.advance(500);
      await arrived(sender.station, receiver.station);
    }
  };
  joinRadios(sender.station, receiver.station);

  // The bytes vary with their position, so pieces in the wrong place show in the final comparison.
  // At 300, for example, 90000 >> 7 is 703, which the array stores as 703 - 512 = 191.
  const body = Uint8Array.from({ length: 30_000 }, (_, at) => (at * at) >> 7);
  // The name tries to climb out of its folder and the type is one a browser would run, which the
  // checks on the kept file build on.
  const file = { name: '../../photo.html', mimeType: 'text/html', channelId: CHANNEL, to: 'Q2BBB' };
  const read = async (offset: number, length: number) => body.subarray(offset, offset + length);
  const { radioFiles } = sender.window.services;
  expect(await radioFiles.send({ ...file, size: body.length, read })).toHaveProperty('id');
  expect(radioFiles.shown.get().transfers).toMatchObject([{ transfer: { state: 'offering' }, channelId: CHANNEL }]);

  await goOnUntil(() => receiver.shown().transfers.length > 0);
  await receiver.window.services.radioFiles.accept(receiver.shown().transfers[0]!.transfer.id);
  // Something over 8000 of the 30000 bytes is enough to have a partial file worth keeping, with
  // plenty left to send after the restart.
  await goOnUntil(() => receiver.bytesKept() > 8000);
  await Promise.all([sender.stop(), receiver.stop()]);
  // Only the database is handed over; store, station and window are new, so whatever the transfers
  // still know was read back from storage.
  [sender, receiver] = [await sending.start(sender.station.database), await receiving.start(receiver.station.database)];
  joinRadios(sender.station, receiver.station);

  // The two sides come back differently: the receiver's copy is stalled, while the sender's is
  // paused and goes on once it is resumed.
  expect(receiver.shown().transfers).toMatchObject([{ transfer: { state: 'stalled' } }]);
  const [left] = sender.shown().transfers;
  expect(left).toMatchObject({ transfer: { state: 'paused', restored: true } });
  await sender.window.services.radioFiles.resume(left!.transfer.id);
  await goOnUntil(() => sender.shown().saved.sent[0]?.outcome === 'done');
  expect(sender.shown().saved.sent).toMatchObject([{ to: 'Q2BBB', size: body.length, confirmed: ['Q2BBB'] }]);

  // The sender's confirmation doesn't prove that the receiver's window already lists the file, so
  // this polls for it.
  await vi.waitFor(() => expect(receiver.shown().saved.received).toHaveLength(1));
  const [received] = receiver.shown().saved.received;
  expect(received).toEqual({
    id: expect.stringMatching(/^\d+-inQ1AAA\d+$/),
    name: expect.stringContaining('photo.html'),
    mimeType: 'text/html',
    size: body.length,
    from: 'Q1AAA',
    toAll: false,
    receivedAt: expect.any(Number),
    channelId: CHANNEL,
    transferId: expect.stringMatching(/^in:Q1AAA:\d+$/),
  });
  // What a stranger calls a file neither says where it lies nor what a browser takes it for.
  expect(await receiver.window.services.radioFiles.address(received!.id)).toMatch(/^\/kept\/radio-files\/[\w-]+$/);
  expect(await receiver.bytesOf(received!.id)).toEqual(body);
});

/** Modules and files of its own, as in a process of its own. */
async function newRuntime(callsign: string, time: DrivenTime) {
  // Empties the module cache, so the imports below give this runtime its own module-level state.
  // They have to be dynamic: static ones would be shared by both stations.
  vi.resetModules();
  const { FLAG_DEFAULTS, followStationFlags } = await import('../../../foundation/remote/feature-flags');
  const { startStation } = await import('../../../test/start-station');
  const { attachWindow } = await import('../../../test/attached-window');
  const { radioFilesFeatureWith, radioFilesServiceWith } = await import('./station-radio-files');
  const { RadioFilesStore } = await import('./radio-files-store');
  const { readRadioFileBytes } = await import('./file-storage');
  const { readRadioFilesState } = await import('./radio-files-state');
  // Switches the files flag on over the defaults. The subscription is an empty one, as the flags
  // don't change during the test.
  followStationFlags({ get: () => ({ ...FLAG_DEFAULTS, files: true }), subscribe: () => () => {} });

  return {
    async start(database?: string) {
      const store = new RadioFilesStore();
      const features = { radioFiles: radioFilesFeatureWith(store) };
      const station = await startStation({ config: { callsign }, features, time, database });
      await station.connected();
      await vi.waitFor(() => expect(store.shown.get().radio).not.toBeNull());
      const window = await attachWindow(() => ({ radioFiles: radioFilesServiceWith(store) }));
      onTestFinished(() => window.close());
      return {
        station,
        window,
        // Reads the store on every call, so conditions in a loop see the present snapshot.
        shown: () => store.shown.get(),
        bytesOf: readRadioFileBytes,
        // Adds up the lengths of the stretches held of the first partial file, such as 5000 + 3200
        // = 8200. Without a partial file, or with one that has no `have`, it is 0.
        bytesKept() {
          const [partial] = readRadioFilesState().partials;
          return partial && 'have' in partial ? partial.have.reduce((sum, { length }) => sum + length, 0) : 0;
        },
        stop: () => station.stop(),
      };
    },
  };
}

/**
 * Replaces both transmit handlers, so that what either radio sends is heard by the other at once
 * and without loss.
 */
function joinRadios(one: DrivenStation, other: DrivenStation): void {
  one.radio.onTransmit = ({ bytes }) => other.radio.hear(bytes);
  other.radio.onTransmit = ({ bytes }) => one.radio.hear(bytes);
}

/** Sockets take real time: whatever one station has sent, the other has heard. */
async function arrived(one: DrivenStation, other: DrivenStation): Promise<void> {
  const [here, there] = [one, other].map(({ engine }) => engine.holdings.hub!.get(CHANNEL) as KissTransport);
  // Both directions must match, since answers travel as well as data.
  const isQuiet = () => here!.framesSent === there!.framesReceived && there!.framesSent === here!.framesReceived;
  while (!isQuiet()) await settled();
}
