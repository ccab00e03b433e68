import { expect, test, vi } from 'vitest';
import { type NetsDirectory, readNetsDirectory } from '../../features/nets/nets-directory';
import { readAppLog } from '../../foundation/logs/app-log';
import { until } from '../../test/driven-station';
import { NO_NETS } from '../../test/no-features';
import { startStation } from '../../test/start-station';
import type { EngineFeatures } from '../features';
import { NO_NOTIFICATIONS } from '../notifications/api';

test('reminders follow the chosen nets, also when the list of nets comes late', async () => {
  let planned: readonly string[] | null = null;
  let answer: (list: NetsDirectory) => void = () => {};
  const nets: EngineFeatures['nets'] = {
    ...NO_NETS,
    refreshNets: () =>
      new Promise((resolve) => {
        answer = (list) => resolve({ kind: 'ok', list });
      }),
  };
  const notifications = {
    ...NO_NOTIFICATIONS,
    async scheduleListedNetReminders(reminders: readonly { readonly slug: string }[]) {
      planned = reminders.map(({ slug }) => slug);
    },
    async cancelListedNetReminders() {
      planned = null;
    },
  };
  const earlier = readAppLog().length;
  const station = await startStation({ features: { nets }, surroundings: { notifications } });
  const fetchedAt = new Date(station.time.now()).toISOString();
  const start = new Date(station.time.now() + 2 * 86_400_000).toISOString();
  const friday = { slug: 'friday', name: 'Friday', upcoming: [{ key: 'next', start }] };
  const list = () => answer(readNetsDirectory({ fetchedAt, data: { nets: [friday] } })!);

  await station.app.updateConfig({ netReminderSlugs: ['friday', 'gone'] });
  await station.time.advance(0);
  list();
  await until(() => planned !== null);
  expect(planned).toEqual(['friday']);

  // Nobody comes to the front of a computer that runs by itself for weeks.
  planned = null;
  station.time.sleep(43_200_000);
  await station.time.advance(0);
  list();
  await until(() => planned !== null);

  // The computer travels to where the operator's minute comes at another time.
  planned = null;
  vi.stubEnv('TZ', 'Asia/Kathmandu');
  await station.time.advance(5000);
  vi.unstubAllEnvs();
  list();
  await until(() => planned !== null);

  // What is planned has its words already.
  planned = null;
  await station.app.updateConfig({ language: 'de' });
  await station.time.advance(0);
  list();
  await until(() => planned !== null);
  await station.app.updateConfig({ language: 'en' });

  // The operator changes their mind while the list is on its way.
  void station.app.syncNetReminder();
  await station.time.advance(0);
  await station.app.updateConfig({ netReminderSlugs: [] });
  list();
  await until(() => planned === null);
  await station.app.syncNetReminder();
  expect(planned).toBeNull();
  const said = readAppLog()
    .slice(earlier)
    .flatMap((line) => / notify {2}(net reminders: .*)$/.exec(line)?.[1] ?? []);
  expect(said).toEqual([
    `net reminders: 1 planned for friday; nothing to come for gone; next ${start}`,
    'net reminders: none asked for now, all dropped',
  ]);
});
