import { expect, test } from 'vitest';
import { DEFAULT_DIGIPEATER, presetRules } from '../config/digipeater-settings';
import { DEFAULT_IGATE } from '../config/igate-settings';
import { beaconsAt } from '../features/beacon/beacon-controller';
import { defaultBeaconProfile } from '../features/beacon/beacon-profile';
import { Digipeater } from '../features/digipeater/digipeater';
import { Igate } from '../features/igate/igate';
import { savePacketTranscripts } from '../features/packet-sessions/transcripts';
import { Published } from '../seam/service';
import { DrivenTime, settled } from '../test/driven-time';
import { locationIn } from '../test/fake-location';
import { issTleAt } from '../test/iss-tle';
import { startConnectedStation } from '../test/start-station';
import { NO_NOTIFICATIONS, type PassNotice } from './notifications/api';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const NOON = Date.UTC(2026, 5, 1, 12);
const NEVER_SET = Date.UTC(2000, 0, 1);

const BEACON = {
  ...defaultBeaconProfile({ symbolTable: '/', symbolCode: '-', path: ['WIDE1-1'] }),
  source: 'fixed',
  fixedLatitude: 48.137,
  fixedLongitude: 11.575,
  rateMode: 'fixed',
  intervalSeconds: 600,
} as const;

test('a station whose clock is wrong, and set again and again, does the same as one whose clock is right', async () => {
  const right = await liveThrough({ isWrong: false });
  const wrong = await liveThrough({ isWrong: true });
  expect(wrong).toEqual(right);
  expect(right.stations).toHaveLength(13);
  const count = (text: string) => right.sent.map((packets) => packets.filter((packet) => packet.includes(text)).length);
  expect([count('Q0OWN*:!'), count('}Q9FAR'), count(':ack'), count(':answer')]).toEqual([
    [1, 1, 1, 1, 1, 0],
    [1, 1, 1, 1, 1, 0],
    [4, 4, 4, 4, 4, 0],
    [12, 12, 12, 12, 12, 0],
  ]);
}, 300_000);

test('what is kept for a month is still there after a start with a clock that is a year ahead', async () => {
  const first = await startConnectedStation({ time: new DrivenTime(NOON) });
  await first.hearOnAir('Q1OLD>APRS:!4809.00N/01135.00E-here before');
  await first.stop();
  const call = { id: 'pt:1', local: 'Q0OWN', remote: 'Q1OLD', path: [], radio: 'TNC', channelId: 'tnc', lines: [] };
  await savePacketTranscripts([{ ...call, startedAt: NOON, endedAt: NOON }]);
  const { time, app } = await startConnectedStation({
    time: new DrivenTime(NOON + 365 * DAY),
    database: first.database,
  });
  await time.advance(1000);
  expect(app.packetTerminal.transcripts).toHaveLength(1);
});

/** Two runs of one station. In the second it starts with a clock that was never set, which is put right, and so on. */
async function liveThrough({ isWrong }: { readonly isWrong: boolean }) {
  const config = {
    beaconing: true,
    beacons: [BEACON],
    digipeater: { ...DEFAULT_DIGIPEATER, enabled: true, rules: presetRules('fill-in') },
    igate: { ...DEFAULT_IGATE, toInternet: true, toRf: true },
    packetLogDays: 1,
    issPassAlerts: true,
    issPassAlertLeads: [10],
  } as const;
  const first = await startConnectedStation({ time: new DrivenTime(NOON), config });
  await first.hearOnAir('Q1OLD>APRS:!4809.00N/01135.00E-here before');
  await first.hearOnAir('Q1OLD>APRS::Q0OWN    :good morning{1');
  await first.time.advance(5 * MINUTE);
  await first.stop();

  const startedAt = NOON + 2 * HOUR;
  const time = new DrivenTime(isWrong ? NEVER_SET : startedAt);
  const { feature, forBeacons } = locationIn(time, null);
  let passes: readonly PassNotice[] = [];
  const station = await startConnectedStation({
    time,
    database: first.database,
    features: {
      location: feature,
      beacons: beaconsAt(forBeacons),
      gateways: { igate: (deps) => new Igate(deps), digipeater: (deps) => new Digipeater(deps), kissServer: null },
      iss: { orbit: new Published({ tle: issTleAt(NOON) }), ensureIssTle() {} },
    },
    surroundings: {
      notifications: {
        ...NO_NOTIFICATIONS,
        async scheduleIssPassAlerts(planned) {
          passes = planned;
        },
      },
    },
  });
  const { app, radio, internet, window } = station;

  const sent: (readonly string[])[] = [];
  let [byRadio, online] = [0, 0];
  /** What went out since the last time. The sockets say in no order what came first. */
  const takeSent = async () => {
    await settled();
    sent.push([...radio.packets.slice(byRadio), ...internet.packets.slice(online)].sort());
    [byRadio, online] = [radio.packets.length, internet.packets.length];
  };

  const leaps = [startedAt - NEVER_SET, -HOUR, HOUR, DAY, -DAY];
  for (const [n, leap] of leaps.entries()) {
    await station.hearOnAir(`Q${n}POS>APRS,WIDE1-1:!4809.00N/01135.00E-round ${n}`);
    await station.hearOnAir(`Q${n}MSG>APRS::Q0OWN    :before ${n}{${n}`);
    await app.send(`Q${n}MSG`, `answer ${n}`);
    if (isWrong) time.setClock(leap);
    await station.hearOnline(`Q9FAR>APRS,TCPIP*,qAC,T2FAKE::Q${n}MSG    :by the gate ${n}`);
    // Old records are deleted once an hour: what the clock takes for old by then is not.
    await time.advance(leap === DAY ? 65 * MINUTE : 12 * MINUTE);
    await station.hearOnAir(`Q${n}MSG>APRS::Q0OWN    :after ${n}{${n}x`);
    await takeSent();
  }
  await time.advance(HOUR / 2);
  await takeSent();
  await station.hearOnAir('Q3POS>APRS:!4809.00N/01135.00E-again');
  await station.hearOnAir('Q0POS>APRS:!4809.00N/01135.00E-again');

  const { threads } = window.threads.get();
  const stations = window.stations.get().stations.map(({ callsign }) => callsign);
  const packets = window.packets.get().packets.map(({ raw }) => raw);
  await app.clearPacketLog();
  return {
    sent,
    packets: packets.slice(0, 2),
    packetsLeft: (await app.listPackets()).length,
    threads: threads.map(({ id, lastMessageText, unreadCount }) => [id, lastMessageText, unreadCount]),
    messages: await Promise.all(threads.map(async ({ id }) => (await app.messagesFor(id)).map(({ text }) => text))),
    stations,
    passes: passes.map(({ riseAt }) => Math.round(riseAt / MINUTE)),
    gaps: (await app.listReceptionGaps()).filter((gap) => gap.startedAt > startedAt),
  };
}
