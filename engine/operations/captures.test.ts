import { expect, test } from 'vitest';
import type { PacketLogEntry } from '../../storage';
import { attachWindow } from '../../test/attached-window';
import { until } from '../../test/driven-station';
import { startStation } from '../../test/start-station';
import { engineServices } from '../engine-services';
import { windowEngine } from '../window-engine';

const RECORDED_AT = Date.UTC(2020, 0, 1);

function capture(packets: number, broken = 0): PacketLogEntry[] {
  const lines = Array.from({ length: packets }, (_, n) => `Q1ABC-${n % 16}>APRS:>heard ${n}`);
  const entries = [...Array.from({ length: broken }, () => 'no packet'), ...lines];
  return entries.map((raw, place) => ({ raw, at: RECORDED_AT + place * 1000, rf: true, via: 'tnc' }));
}

test('a capture is filed with the times at which it was heard, until it ends or somebody stops it', async () => {
  const station = await startStation();
  const progress: number[] = [];
  const onProgress = (done: number) => void progress.push(done);
  expect(await station.app.importCapture([])).toMatchObject({ error: 'That capture has no packets in it.' });
  expect(await station.app.importCapture(capture(447, 3), { onProgress })).toEqual({
    imported: 447,
    unusable: 3,
    stopped: false,
    error: null,
  });
  expect(progress).toEqual([200, 400, 450]);
  const shouldStop = async () => progress.length > 3;
  expect(await station.app.importCapture(capture(450), { onProgress, shouldStop })).toMatchObject({
    imported: 200,
    stopped: true,
  });
  const [newest] = await station.app.listPackets({ limit: 1 });
  expect(newest?.receivedAt).toBe(RECORDED_AT + 449_000);
  await station.shown();
  expect(station.window.stations.get().stations).toHaveLength(16);
  expect(station.engine.holdings.hub?.get('replay-file')).toBeUndefined();
});

test('a capture is filed whole, also when the window that began it is closed', async () => {
  const station = await startStation();
  const window = await attachWindow((gone) => engineServices(station.engine.holdings, gone));
  const { importCapture } = windowEngine(window.services).engine.get();
  const told = importCapture(capture(900), { onProgress: () => void window.close(), shouldStop: () => false });
  await expect(told).rejects.toThrow('The connection to the station was lost');
  await expect.poll(async () => (await station.app.packetLogStats()).count).toBe(900);
});

test('there is one recording at a time, and links that are built anew end it', async () => {
  const station = await startStation();
  const replay = () => station.app.startReplay(capture(10), { speed: 1, label: 'last year' });
  expect(await replay()).toBeNull();
  expect(station.app.replay).toMatchObject({ label: 'last year', total: 10 });

  const importing = station.app.importCapture(capture(1000), { onProgress: async () => void (await replay()) });
  expect(await importing).toMatchObject({ imported: 200, error: expect.stringContaining('rebuilt') });
  expect(station.app.replay).toMatchObject({ label: 'last year' });
  expect(station.engine.holdings.hub?.get('replay-file')?.state).toBe('connected');

  await station.app.reconnect();
  await until(() => station.app.replay === null);
  expect(station.engine.holdings.hub?.get('replay-file')).toBeUndefined();
});
