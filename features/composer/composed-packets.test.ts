import { expect, test } from 'vitest';
import { IS_CHANNEL, RADIO_CHANNEL, until } from '../../test/driven-station';
import { DrivenTime } from '../../test/driven-time';
import { startConnectedStation, startStation } from '../../test/start-station';
import type { PacketDraft } from './compose-packet';
import { EMPTY_FORM } from './payload-form';
import type { SavedPacket } from './saved-packet';

const MINUTE = 60_000;

const draft = (change: Partial<PacketDraft> = {}): PacketDraft => ({
  source: '',
  path: ['WIDE1-1'],
  payload: '>Net at eight',
  sendVia: [],
  ...change,
});
const saved = (change: Partial<SavedPacket> = {}): SavedPacket => ({
  ...draft(),
  id: 'packet-1',
  name: '',
  repeat: true,
  repeatMinutes: 10,
  ...change,
});

test('packets sent by hand go out as written, by radio only every half minute', async () => {
  const { app, internet, radio, time } = await startConnectedStation();
  const first = await app.sendComposedPacket(draft());
  expect(first).toMatchObject({ kind: 'sent', rfReadyAt: time.now() + 30_000 });
  await until(() => internet.packets.length > 0 && radio.packets.length > 0);
  expect(radio.packets[0]).toMatch(/^Q0OWN>\w+,WIDE1-1:>Net at eight$/);

  await time.advance(10_000);
  expect(await app.sendComposedPacket(draft())).toEqual({ kind: 'wait', until: time.now() + 20_000 });
  expect(await app.sendComposedPacket(draft({ sendVia: [IS_CHANNEL] }))).toMatchObject({
    kind: 'sent',
    rfReadyAt: null,
  });
  await time.advance(20_000);
  expect(await app.sendComposedPacket(draft())).toMatchObject({ kind: 'sent' });
});

test('what keeps a packet here is told', async () => {
  const station = await startConnectedStation();
  const reason = async (change: Partial<PacketDraft>) => {
    const result = await station.app.sendComposedPacket(draft(change));
    return result.kind === 'not-sent' ? result.reason : result.kind;
  };
  expect(await reason({ source: 'N0CALL' })).toMatch(/^N0CALL is a placeholder/);
  expect(await reason({ payload: '' })).toBe('invalid');
  await station.radio.stop();
  await until(() => station.engine.holdings.hub?.get(RADIO_CHANNEL)?.state !== 'connected');
  expect(await reason({ path: ['NOGATE'] })).toMatch(/^The path says NOGATE or RFONLY/);
  expect(await reason({ sendVia: [RADIO_CHANNEL] })).toBe('None of the channels picked under Send on is connected.');
  await station.app.updateConfig({ callsign: '' });
  expect(await reason({})).toBe('invalid');
});

test('a repeat is built anew each time, keeps its pace through a restart, and ends when it is switched off', async () => {
  const form = { ...EMPTY_FORM, type: 'object', name: 'NET', latitude: '48', longitude: '16' } as const;
  const savedPackets = [
    saved({ form, sendVia: [RADIO_CHANNEL] }),
    saved({ id: 'packet-2', form: { ...form, name: '' } }),
  ];
  const station = await startConnectedStation({ config: { savedPackets } });
  const { time, radio, app } = station;
  await time.advance(15_000);
  await until(() => radio.packets.length === 1);
  expect(radio.packets[0]).toContain(':;NET      *010000z');
  expect(station.app.packetRepeats.get('packet-1')).toEqual({
    lastSentAt: time.now(),
    nextAt: time.now() + 10 * MINUTE,
    error: null,
  });
  expect(station.app.packetRepeats.get('packet-2')?.error).toMatch(/^This packet cannot be sent as it is/);
  // It needs no pause after one that was sent by hand.
  await time.advance(10 * MINUTE - 1000);
  await app.sendComposedPacket(draft());
  await time.advance(1000);
  await until(() => radio.packets.length === 3);
  expect(radio.packets[2]).toContain(':;NET      *010010z');
  await station.stop();

  const again = new DrivenTime(time.now() + 5 * MINUTE);
  const next = await startStation({ database: station.database, time: again });
  await next.connected();
  await again.advance(4 * MINUTE);
  expect(next.radio.packets).toEqual([]);
  await again.advance(MINUTE);
  await until(() => next.radio.packets.length === 1);

  const switchTo = (repeat: boolean) => next.app.updateConfig({ savedPackets: [saved({ repeat })] });
  await switchTo(false);
  await again.advance(20 * MINUTE);
  expect(next.radio.packets).toHaveLength(1);
  expect(next.app.packetRepeats.get('packet-1')).toMatchObject({ nextAt: null, error: null });
  await switchTo(true);
  await again.advance(15_000);
  await until(() => next.radio.packets.length === 2);
  again.setClock(-24 * 60 * MINUTE);
  await again.advance(9 * MINUTE);
  expect(next.radio.packets).toHaveLength(2);
  await again.advance(MINUTE);
  await until(() => next.radio.packets.length === 3);
});

test('a repeat without a link says so, and goes out as soon as there is one', async () => {
  const station = await startConnectedStation({
    config: { savedPackets: [saved({ sendVia: [RADIO_CHANNEL] })] },
  });
  const { time, radio } = station;
  // Nor does one complain while the station starts.
  expect(station.app.packetRepeats.get('packet-1')).toMatchObject({ nextAt: 0, error: null });
  await time.advance(15_000);
  await until(() => radio.packets.length === 1);
  await radio.stop();
  await time.advance(10 * MINUTE);
  expect(station.app.packetRepeats.get('packet-1')?.error).toBe(
    'None of the channels picked under Send on is connected.',
  );
  await radio.start();
  await time.advance(5 * MINUTE);
  await until(() => station.app.packetRepeats.get('packet-1')?.error === null);
});

test('during an emergency no repeat says that the station stands where it always does, and all is well', async () => {
  const home = saved({ payload: '!4812.00N/01622.00E-At home', sendVia: [RADIO_CHANNEL] });
  const savedPackets = [home, saved({ id: 'packet-2', sendVia: [RADIO_CHANNEL] })];
  const { time, radio, app } = await startConnectedStation({ config: { savedPackets, emergencyActive: true } });
  await time.advance(15_000);
  await until(() => radio.packets.length > 0);
  expect(radio.packets).toEqual([expect.stringContaining('>Net at eight')]);
  await app.updateConfig({ emergencyActive: false });
  await time.advance(15_000);
  await until(() => radio.packets.length > 1);
  expect(radio.packets[1]).toContain('At home');
});
