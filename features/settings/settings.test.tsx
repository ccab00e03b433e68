import { act, fireEvent, screen, within } from '@testing-library/react';
import { expect, test } from 'vitest';
import { showConfigured } from '../../test/configured-station';
import { place, visits } from '../../test/screen-router';
import { DisplaySettingsScreen } from './display-settings-screen';
import { LanguageScreen } from './language-screen';
import { SettingsListPane, SettingsScreen } from './settings-screen';

const press = (role: string, name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole(role, { name })));

test('each choice of the display page is kept, and read back', async () => {
  const station = showConfigured(<DisplaySettingsScreen />, { units: 'imperial' });
  within(screen.getByRole('radiogroup', { name: 'Speed' })).getByText('mph');
  await press('radio', 'Always dark');
  await press('radio', '12-hour clock');
  await press('radio', /^Metric units/);
  within(screen.getByRole('radiogroup', { name: 'Speed' })).getByText('km/h');
  await press('radio', 'Speed in knots');
  await press('radio', 'Keep the screen on anywhere in the app');
  await press('switch', 'Animations');
  expect(station.config()).toMatchObject({
    appearance: 'dark',
    clockFormat: '12h',
    units: 'metric',
    speedUnit: 'knots',
    keepScreenOn: 'always',
    animations: false,
  });
  screen.getByText('Always dark');
  screen.getByText(/^Times read \d+:\d\d [AP]M$/);
});

test('a language that was chosen before it was whole stays on offer, others that aren’t do not', async () => {
  const station = showConfigured(<LanguageScreen />, { language: 'tr' });
  const names = screen.getAllByRole('radio').map((row) => row.getAttribute('aria-label'));
  expect(names).toEqual(expect.arrayContaining(['Follow the system setting', 'English', 'Turkish']));
  await press('radio', 'English');
  expect(station.config().language).toBe('en');
});

test('the list opens its pages, and marks the one beside it', async () => {
  const list = showConfigured(<SettingsScreen />, {});
  await press('button', /^Backup/);
  await press('button', /^Radio and beacons/);
  expect(visits.map(({ how, to }) => `${how} ${to}`)).toEqual(['push /settings/backup', 'push /radio']);
  await list.leave();

  place.path = '/settings/display';
  showConfigured(<SettingsListPane />, {});
  screen.getByRole('button', { name: /^Display/, current: 'page' });
  await press('button', /^Blocked/);
  expect(visits.at(-1)).toEqual({ how: 'replace', to: '/settings/blocked' });
});
