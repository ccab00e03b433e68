/*
 * Runs two complete stations against one driven clock and wires each radio's transmissions
 * straight into the other's hearing. A connected-mode session is then dialled, answered, used with
 * one frame lost, and ended by switching the caller off. The order matters, since each step waits
 * for a state the previous one produces. The end checks where the words are kept: as messages on
 * the answering side, as a transcript on the dialling side.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { NO_NOTIFICATIONS } from '../../engine/notifications/api';
import type { DrivenStation, until as untilOf } from '../../test/driven-station';
import { DrivenTime } from '../../test/driven-time';

// Each device loads the whole station anew, which takes a busy machine half a minute.
vi.setConfig({ testTimeout: 180_000 });

/**
 * A station enters before it has connected, so one that fails halfway through a test is stopped
 * here as well.
 */
const running = new Set<DrivenStation>();
afterEach(async () => {
  await Promise.all([...running].map((station) => station.stop()));
  running.clear();
});

interface Device {
  readonly station: DrivenStation;
  readonly posted: readonly string[];
  readonly until: typeof untilOf;
  /** Stops the station and starts it again with what it has kept. */
  restart(): Promise<Device>;
}

/** A station with its own copy of the app, as on a device of its own. */
async function device(callsign: string, time: DrivenTime): Promise<Device> {
  // Emptying the module cache first makes the import below load fresh modules, so two devices
  // share no module-level state. That is why the static import of the same helper is for types
  // alone.
  vi.resetModules();
  const { startDrivenStation, until } = await import('../../test/driven-station');
  const start = async (database?: string): Promise<Device> => {
    const posted: string[] = [];
    const note = (kind: string) => async (id: unknown) => void posted.push(`${kind} ${id}`);
    const station = await startDrivenStation({
      time,
      database,
      config: { callsign },
      surroundings: {
        notifications: {
          ...NO_NOTIFICATIONS,
          notifyPacketCall: note('ringing'),
          dismissPacketCall: note('over'),
          notifyInboundMessage: async ({ text }) => void posted.push(text),
        },
      },
    });
    running.add(station);
    await station.connected();
    // The old `Device` keeps pointing at the stopped station; only the returned one is live, with
    // an empty `posted` list.
    const restart = async () => {
      await station.stop();
      running.delete(station);
      return start(station.database);
    };
    return { station, posted, until, restart };
  };
  return start();
}

test('two stations call each other, talk, lose frames and end; what was said is there after a restart', async () => {
  const time = new DrivenTime();
  const north = await device('Q1NOR', time);
  const south = await device('Q2SUD-7', time);
  // Both directions count down this one number, so the next frame is lost whichever station sends
  // it.
  let lost = 0;
  const join = (one: Device, other: Device) => {
    one.station.radio.onTransmit = ({ bytes }) => {
      if (lost > 0) lost--;
      else other.station.radio.hear(bytes);
    };
  };
  join(north, south);
  join(south, north);
  const { until } = north;
  const terminal = ({ station }: Device) => station.app.packet;
  const session = (of: Device) => terminal(of).sessions[0]!;
  const talk = (of: Device) => session(of).lines.map((line) => (line.from === 'note' ? `*** ${line.note}` : line.text));

  const dialled = await terminal(north).connect({ channelId: 'tnc', remote: 'q2sud-7', path: '' });
  expect(dialled).toEqual({ id: 1 });
  await until(() => terminal(south).calls.length === 1);
  expect(south.posted).toEqual(['ringing 1']);
  expect(terminal(south).calls).toMatchObject([{ remote: 'Q1NOR', local: 'Q2SUD-7', channelId: 'tnc' }]);
  expect(await terminal(south).answer(1)).toEqual({ threadId: 'packet:Q1NOR' });
  await until(() => session(north).status.state === 'connected' && session(south).status.state === 'connected');
  expect(south.posted).toEqual(['ringing 1', 'over 1']);

  await terminal(north).send(1, 'Grüße from the north');
  await until(() => talk(south).includes('Grüße from the north'));
  // Set before sending, so that the loss hits the exchange around "Welcome". The text can then
  // arrive only by being repeated, for which the clock has to be moved on by hand.
  lost = 1;
  await terminal(south).send(1, 'Welcome');
  await time.advance(20_000);
  await until(() => talk(north).includes('Welcome'));
  await until(() => session(south).status.acked === 8);
  expect(talk(north)).toEqual(['*** calling', '*** connected', 'Grüße from the north', 'Welcome']);

  // A station that is switched off takes its leave.
  await north.station.engine.stop();
  await until(() => session(south).status.ended === 'remote');
  await south.station.shown();
  expect(await south.station.app.messagesFor('packet:Q1NOR')).toMatchObject([
    { text: 'Grüße from the north', direction: 'in' },
    { text: 'Welcome', direction: 'out', state: 'acked' },
  ]);

  // The four lines are the two notes and two texts checked above: the runtime's `stop` keeps a
  // session before stopping it.
  const again = await north.restart();
  expect(terminal(again)).toMatchObject({
    sessions: [],
    transcripts: [{ remote: 'Q2SUD-7', radio: 'Radio', lines: { length: 4 } }],
  });
});
