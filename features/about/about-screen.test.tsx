import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { version } from '../../package.json';
import { showConfigured } from '../../test/configured-station';
import { leaveScreen, visits } from '../../test/screen-router';
import { AboutScreen } from './about-screen';

afterEach(() => {
  leaveScreen();
  vi.restoreAllMocks();
});

const press = (role: 'link' | 'button', name: string) =>
  act(async () => fireEvent.click(screen.getByRole(role, { name })));

test('it leads to the news, to the licences, and to our sites with the version filled in', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const socialLinks = [{ name: 'Chat', url: 'https://chat.example/?from=v{version}#hall' }];
  showConfigured(<AboutScreen />, {}, { socialLinks, installId: '0b51c3ac-6f1e' });
  screen.getByText('0b51c3ac-6f1e');

  await press('button', 'What’s new');
  expect(visits).toEqual([{ how: 'push', to: '/whats-new' }]);
  await press('link', 'Licences of the libraries');
  await press('link', 'Chat');
  expect(open.mock.calls.map(([address]) => address)).toEqual([
    '/licences.txt',
    `https://chat.example/?from=v${version}&utm_source=quilvane&utm_campaign=quilvane#hall`,
  ]);
});
