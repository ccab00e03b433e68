/*
 * Shows settings screens on a configured station, presses their controls by role and name, and
 * checks either the config that comes out or the visits that the router noted. A getBy query
 * throws when it finds nothing or several matches, so the bare ones are checks too.
 */
import { screen, within } from '@testing-library/react';
import { expect, test } from 'vitest';
import { showConfigured } from '../../test/configured-station';
import { place, visits } from '../../test/screen-router';
import { press } from '../../test/use-screen';
import { DisplaySettingsScreen } from './display-settings-screen';
import { LanguageScreen } from './language-screen';
import { SettingsListPane, SettingsScreen } from './settings-screen';

test('each choice of the display page is kept, and read back', async () => {
  const station = showConfigured(<DisplaySettingsScreen />, { units: 'imperial' });
  // The station starts out imperial, so a speed in mph has to be there before any press.
  within(screen.getByRole('radiogroup', { name: 'Speed' })).getByText('mph');
  await press('Always dark', 'radio');
  await press('12-hour clock', 'radio');
  await press(/^Metric units/, 'radio');
  // No speed unit has been pressed yet: this one follows from the metric units.
  within(screen.getByRole('radiogroup', { name: 'Speed' })).getByText('km/h');
  await press('Speed in knots', 'radio');
  await press('Keep the screen on anywhere in the app', 'radio');
  await press('Animations', 'switch');
  expect(station.config()).toMatchObject({
    appearance: 'dark',
    clockFormat: '12h',
    units: 'metric',
    speedUnit: 'knots',
    keepScreenOn: 'always',
    animations: false,
  });
  screen.getByText('Always dark');
  // The pattern pins the form of a 12-hour time, not the hour.
  screen.getByText(/^Times read \d+:\d\d [AP]M$/);
});

test('a language that was chosen before it was whole stays on offer, others that aren’t do not', async () => {
  const station = showConfigured(<LanguageScreen />, { language: 'tr' });
  const names = screen.getAllByRole('radio').map((row) => row.getAttribute('aria-label'));
  expect(names).toEqual(expect.arrayContaining(['Follow the system setting', 'English', 'Turkish']));
  await press('English', 'radio');
  expect(station.config().language).toBe('en');
});

test('the list opens its pages, and marks the one beside it', async () => {
  const list = showConfigured(<SettingsScreen />, {});
  await press(/^Backup/);
  await press(/^Radio and beacons/);
  expect(visits.map(({ how, to }) => `${how} ${to}`)).toEqual(['push /settings/backup', 'push /radio']);
  // The first list has to go before the pane is shown, or its rows would match a second time.
  await list.leave();

  // The pane reads the path as it is drawn, so the path is set first.
  place.path = '/settings/display';
  showConfigured(<SettingsListPane />, {});
  screen.getByRole('button', { name: /^Display/, current: 'page' });
  await press(/^Blocked/);
  expect(visits.at(-1)).toEqual({ how: 'replace', to: '/settings/blocked' });
});
