import { act, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { AppEngine } from '../../engine/app-engine';
import { commonQuestions } from '../../foundation/remote/common-questions';
import { forumLinks } from '../../foundation/remote/forum-links';
import { showConfigured } from '../../test/configured-station';
import { visits } from '../../test/screen-router';
import type { stillDevices } from '../../test/still-devices';
import { press } from '../../test/use-screen';
import { FeedbackScreen } from './feedback-screen';

const supportFiles = { supportFiles: { take: async () => 'the logs' } } as Partial<typeof stillDevices>;

function openPage(engine: Partial<AppEngine> = {}) {
  showConfigured(<FeedbackScreen />, {}, { openAppThread: async (name) => `app:${name}`, ...engine }, supportFiles);
}

test('the support file goes out once the operator has agreed, and its conversation opens', async () => {
  const sendAppMail = vi.fn<AppEngine['sendAppMail']>(async () => {});
  openPage({ sendAppMail });
  await press(/^Send a support file/);
  await press('Cancel');
  expect(sendAppMail).not.toHaveBeenCalled();

  // The row has to work again after a refusal. The single visit at the end also shows that the
  // cancelled round opened nothing.
  await press(/^Send a support file/);
  await press('Send');
  const name = expect.stringMatching(/^quilvane-support-\d{8}-\d{4}\.txt$/);
  const file = { name, kind: 'support', text: 'the logs' };
  expect(sendAppMail).toHaveBeenCalledExactlyOnceWith('support', 'Support file attached.', file);
  expect(visits).toEqual([{ how: 'push', to: '/thread/app%3Asupport' }]);
});

test('only what the forum has a page for is offered', () => {
  openPage();
  const links = () => screen.queryAllByRole('link').map((link) => link.textContent);
  // The private rows are buttons, so they never count among the links.
  expect(links()).toEqual([]);
  const german = new Map([['de', 'Wie verbinde ich ein Funkgerät?']]);
  // Publishing changes state outside of a press, so act lets React draw the page again before it
  // is read.
  act(() => {
    forumLinks.publish(new Map([['ideas', 'https://forum.example/ideas']]));
    commonQuestions.publish([
      { id: 7, text: 'How do I connect a radio?', texts: german, url: 'https://forum.example/7' },
    ]);
  });
  // Only 'ideas' has an address, so asking and reporting a problem stay hidden. Title and detail
  // run together because textContent puts no space between elements.
  expect(links()).toEqual(['How do I connect a radio?', 'Suggest a featureOthers can add to your idea.']);
});
