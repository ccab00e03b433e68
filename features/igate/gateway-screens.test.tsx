/*
 * Drives the digipeater, gate and KISS server screens as an operator would, by pressing, typing
 * and leaving fields, and then looks at the station's stored configuration, its count of saves or
 * the text on screen. Each test sets up a station of its own through showConfigured. What they
 * hold the screens to is when input is saved: a bad entry is named at once, but never reaches the
 * configuration.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { ATTACHED } from '../../engine/window-engine';
import type { Channel } from '../../links/channels/channel';
import type { StationLink } from '../../seam/attach';
import type { Published } from '../../seam/service';
import { showConfigured } from '../../test/configured-station';
import { linkRow } from '../../test/link-row';
import { press, typeInto } from '../../test/use-screen';
import { DigipeaterScreen } from '../digipeater/digipeater-screen';
import { KissServerScreen } from '../kiss-server/kiss-server-screen';
import { IgateScreen } from './igate-screen';

/**
 * Blur is what makes a field commit or drop its text, so a test that types and then expects the
 * outcome has to leave the field.
 */
const leave = (name: string) => act(async () => fireEvent.blur(screen.getByRole('textbox', { name })));

test('a digipeater that is switched on has rules, and whoever changes one has rules of their own', async () => {
  const station = showConfigured(<DigipeaterScreen />, {});
  const digipeater = () => station.config().digipeater;
  await press('Repeat what you hear', 'switch');
  expect(digipeater()).toMatchObject({ preset: 'fill-in', rules: [{ alias: 'WIDE', maxHops: 1, viscousMs: 5000 }] });
  // Custom takes over the rules of the preset chosen before it. Choosing wide-area first is why a
  // rule with that id and two hops is expected below.
  await press('Wide-area', 'radio');
  await press('Custom', 'radio');
  await press('Add a rule');
  await typeInto('Alias', 'trace');
  // A new rule is added last, so moving it up puts it before the wide-area one, and the priorities
  // are numbered anew from 0.
  await press('Move up');
  expect(digipeater()).toMatchObject({
    preset: 'custom',
    rules: [
      { alias: 'TRACE', priority: 0 },
      { id: 'wide-area', priority: 1, maxHops: 2 },
    ],
  });
});

test('an alias that is typed while the station is away is saved once, as it stands by then', async () => {
  const station = showConfigured(<DigipeaterScreen />, {});
  await press('Repeat what you hear', 'switch');
  await press('Custom', 'radio');
  await press('Add a rule');
  // Counted after the rule is added, so that the difference at the end comes from the typing
  // alone.
  const before = station.saves();
  // The cast gives access to set, with which the test can break the link and restore it.
  const link = ATTACHED as Published<StationLink>;
  link.set({ kind: 'lost', since: 0 });
  for (const typed of ['t', 'tr', 'trace']) await typeInto('Alias', typed);
  await act(async () => link.set({ kind: 'attached' }));
  expect(station.config().digipeater.rules.at(-1)).toMatchObject({ alias: 'TRACE' });
  // Three changes were typed while the link was lost, yet one save follows, and it holds the last
  // text.
  expect(station.saves()).toBe(before + 1);
});

test('what is no station in a list is named while it is typed, and not stored', async () => {
  const station = showConfigured(<IgateScreen />, {});
  for (const name of ['Radio to APRS-IS', 'APRS-IS to radio', 'Positions to radio']) await press(name, 'switch');
  // Four lines, one kept: N2CALL-5 is covered by the wildcard above it, the blank one is skipped
  // without complaint, and N0CA* is rejected by name.
  await typeInto('Stations', 'n2call-*\nN2CALL-5\n\nN0CA*');
  expect(screen.getByRole('alert').textContent).toBe('Not added: N0CA* (only the SSID may be *)');
  await station.leave();
  expect(station.config().igate).toMatchObject({ toInternet: true, toRf: true, positions: true, roster: ['N2CALL-*'] });
});

test('a gate whose login the server does not trust says so', async () => {
  const station = showConfigured(<IgateScreen />, {});
  // The row needs the id of the gate's own channel, because the status looks up its link by that
  // id.
  const [{ id }] = station.config().channels as [Channel];
  await station.showLinks([linkRow({ id, verified: false })]);
  expect(screen.getByText(/accepted the connection but not the login/)).toBeTruthy();
});

test('a port that programs can’t use is never stored', async () => {
  const station = showConfigured(<KissServerScreen />, {});
  await typeInto('Port', '80');
  expect(screen.getByRole('alert').textContent).toBe('Enter a port from 1024 to 65535.');
  await leave('Port');
  // Leaving the field puts the last stored port back in place of the refused 80.
  expect((screen.getByRole('textbox', { name: 'Port' }) as HTMLInputElement).value).toBe('8001');
  expect(station.saves()).toBe(0);
});
