/*
 * Tests the handoff to the forum with small functions in place of fetch, and the marks that a
 * forum link carries. The settings are replaced first and the modules imported after that, once
 * for the whole file, so their state passes from test to test unless it is reset.
 */
import { afterEach, expect, test, vi } from 'vitest';

vi.mock('../build-settings', () => ({ API_BASE_URL: 'https://api.example/', FORUM_ORIGIN: 'https://forum.example' }));
const { askForumHandoff, isForumAddress, setForumHandoffAuth, setForumHandoffSignedIn } = await import(
  './forum-handoff'
);
const { forumLinkUrl } = await import('./forum-links');

afterEach(() => {
  // The test without an account counts on starting signed out.
  setForumHandoffSignedIn(false);
  setForumHandoffAuth(null);
});

/**
 * Makes a new Response for each call, since a body can be read only once.
 */
const answer =
  (body: unknown, status = 200) =>
  async () =>
    new Response(JSON.stringify(body), { status });
const HANDOFF = 'https://api.example/connect/forum?code=1';

test.each([
  ['a signed-in address', answer({ status: 'ok', url: HANDOFF }), { kind: 'handoff', url: HANDOFF }],
  ['a refusal', answer({}, 401), 'the server answered 401'],
  ['a fault', answer({ status: 'error' }), 'the server said error'],
  [
    'an address of somebody else',
    answer({ status: 'ok', url: 'https://evil.example/connect/forum?code=1' }),
    'the server answered with an address that is not its own',
  ],
  ['no answer', () => Promise.reject(new Error('offline')), 'the server could not be reached'],
])('asked for the forum, the back-end gives %s', async (_, request, expected) => {
  // Without both of these, askForumHandoff gives a plain answer before it calls `request`.
  setForumHandoffSignedIn(true);
  setForumHandoffAuth(() => ({ authorization: 'x' }));
  const handoff = await askForumHandoff('https://forum.example/t/1', request);
  expect(handoff).toEqual(typeof expected === 'string' ? { kind: 'plain', why: expected } : expected);
});

test('nothing is asked for a link that leads elsewhere, nor without an account', async () => {
  const request = vi.fn();
  expect(await askForumHandoff('https://forum.example', request)).toEqual({ kind: 'plain', why: null });
  setForumHandoffSignedIn(true);
  expect(isForumAddress('https://forum.example.evil.org/')).toBe(false);
  await askForumHandoff('https://forum.example.evil.org/', request);
  expect(request).not.toHaveBeenCalled();
});

test('a forum link tells where it stood, before its own fragment', () => {
  const campaign = 'mtm_campaign=in-app&mtm_source=quilvane&mtm_medium=app&mtm_content=radio&mtm_kwd=v1';
  // The address already has a query, so the campaign joins with "&"; the next one has none and
  // gets "?". Behind "#p" the campaign would be part of the fragment, which browsers don't send.
  expect(forumLinkUrl('https://f.example/t?x=1#p', 'radio', '1')).toBe(`https://f.example/t?x=1&${campaign}#p`);
  expect(forumLinkUrl('https://f.example/t', 'radio', '1')).toBe(`https://f.example/t?${campaign}`);
});
