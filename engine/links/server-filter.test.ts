import { expect, test } from 'vitest';
import { defaultChannel } from '../../links/channels/channel';
import { until } from '../../test/driven-station';
import { fixedLocation } from '../../test/no-features';
import { startConnectedStation } from '../../test/start-station';

test('the server is asked for those whom the operator looks after, and for what is near', async () => {
  const location = fixedLocation();
  const station = await startConnectedStation({ features: { location } });
  const filter = () => station.internet.comments.at(-1) ?? '';

  await station.app.watchStations(['q1abc', 'Q2ABC-5'], 'net', 'CQ');
  await until(() => filter().includes('Q2ABC-5'));
  await station.engine.holdings.store!.pins.pin('Q3PIN', station.time.now());
  await station.app.refresh();
  await station.shown();
  await until(() => filter().includes('Q3PIN'));
  expect(filter()).toContain('Q1ABC');

  await station.app.unwatchNetGroup('CQ');
  await until(() => !filter().includes('Q1ABC'));
  expect(filter()).toContain('Q3PIN');

  location.setFixedHome({ latitude: 48.2, longitude: 16.37 });
  station.engine.holdings.modules.serverFilter.applyOwnRange();
  await until(() => filter().includes('r/48.20/16.40/'));
});

test('each install has a login name of its own, keeps it, and changes it when somebody else has it', async () => {
  const first = await startConnectedStation();
  const name = first.internet.logins[0]!.name;
  expect(name).toMatch(/^Q0OWN-[A-Z][A-Z0-9]$/);

  const again = await startConnectedStation({ database: first.database });
  expect(again.internet.logins[0]!.name).toBe(name);

  const { serverFilter } = again.engine.holdings.modules;
  await serverFilter.repickLoginName(name);
  await until(() => again.internet.logins.length === 2);
  const next = again.internet.logins[1]!.name;
  expect(next).not.toBe(name);
  await serverFilter.repickLoginName(next);
  expect(await serverFilter.loginNames('Q0OWN', 1)).toEqual([next]);
  expect(serverFilter.numberLogins()).toBe(true);
  expect(await serverFilter.loginNames('Q0OWN', 1)).toEqual([expect.stringMatching(/^Q0OWN-[1-9][0-9]$/)]);
});

test('two channels to one server keep each other company', async () => {
  const channel = { ...defaultChannel('aprs-is', { enabled: true }), name: 'Internet' };
  const channels = ['first', 'second'].map((id) => ({ ...channel, id }));
  const station = await startConnectedStation({ config: { channels } });
  const { internet } = station;
  await until(() => internet.logins.length === 2);
  await station.time.advance(60_000);
  expect([new Set(internet.logins.map(({ name }) => name)).size, internet.clientCount]).toEqual([2, 2]);
});
