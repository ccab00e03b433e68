/*
 * Checks the page as an operator meets it: the install id is shown, and presses lead to the news,
 * the licences and a social site. The router's visits and a spy on window.open record where each
 * press went.
 */
import { screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { version } from '../../package.json';
import { showConfigured } from '../../test/configured-station';
import { leaveScreen, visits } from '../../test/screen-router';
import { press } from '../../test/use-screen';
import { AboutScreen } from './about-screen';

afterEach(() => {
  leaveScreen();
  vi.restoreAllMocks();
});

test('it leads to the news, to the licences, and to our sites with the version filled in', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  // With a placeholder and a fragment in one address, the test shows that the version is filled in
  // and that the referral parameters land before "#hall", not after it.
  const socialLinks = [{ name: 'Chat', url: 'https://chat.example/?from=v{version}#hall' }];
  showConfigured(<AboutScreen />, {}, { socialLinks, installId: '0b51c3ac-6f1e' });
  screen.getByText('0b51c3ac-6f1e');

  await press('What’s new');
  expect(visits).toEqual([{ how: 'push', to: '/whats-new' }]);
  await press('Licences of the libraries', 'link');
  await press('Chat', 'link');
  expect(open.mock.calls.map(([address]) => address)).toEqual([
    '/licences.txt',
    `https://chat.example/?from=v${version}&utm_source=quilvane&utm_campaign=quilvane#hall`,
  ]);
});
