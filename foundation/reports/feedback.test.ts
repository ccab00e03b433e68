/*
 * Runs submitFeedback against a fake back-end and checks both sides: the body that arrives there
 * and the text that the user gets. The server and its list of requests are shared by all tests
 * here, so the first test relies on being first, and later ones compare counts.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { FakeBackEnd } from '../../test/fake-back-end';
import { submitFeedback } from './feedback';

const PATH = '/api/feedback';
const backEnd = new FakeBackEnd();
beforeAll(() => backEnd.start());
afterAll(() => backEnd.stop());

test('sends what the user filled in, and leaves out the rest', async () => {
  backEnd.reply(PATH, { status: 201 });
  // The comment is trimmed before it is cut, so 4000 letters remain; the other way round, the
  // leading space would cost one. The blank screen has to vanish from the body.
  const draft = { comment: ` ${'x'.repeat(5000)}`, callsign: 'q0abc ', email: 'Me@Example.org', screen: ' ' };
  const options = { baseUrl: `${backEnd.url}/`, headers: { authorization: 'Bearer token' }, clientId: 'f1' };
  expect(await submitFeedback(draft, options)).toEqual({ ok: true });
  const [request] = backEnd.requests;
  expect(Object.entries(request?.body ?? {})).toEqual([
    ['comment', 'x'.repeat(4000)],
    ['callsign', 'Q0ABC'],
    ['email', 'me@example.org'],
    ['clientId', 'f1'],
  ]);
  expect(request?.headers).toMatchObject({ authorization: 'Bearer token', 'content-type': 'application/json' });
});

test.each([
  [{ status: 429 }, /^That is a lot of reports/],
  [{ status: 422, body: { errors: { email: [], comment: ['Too short', 'x'] } } }, /^Too short$/],
  [{ status: 500 }, /returned 500/],
  ['break' as const, /^Could not reach/],
])('the answer %j becomes a text for the user', async (reply, message) => {
  backEnd.reply(PATH, reply);
  expect(await submitFeedback({ comment: 'x' }, { baseUrl: backEnd.url })).toEqual({
    ok: false,
    message: expect.stringMatching(message),
  });
});

test('gives up after 15 seconds', async () => {
  backEnd.reply(PATH, 'silence');
  // The fake timers must be in place before the call, so that its timeout is set on them, and the
  // real ones return before the result is awaited.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const result = submitFeedback({ comment: 'x' }, { baseUrl: backEnd.url });
  vi.advanceTimersByTime(15_000);
  vi.useRealTimers();
  expect(await result).toMatchObject({ ok: false, message: expect.stringMatching(/^Timed out/) });
});

test.each([
  [{ comment: ' \n' }, /^Write something first/],
  [{ comment: 'x', email: 'me@example' }, /^That email address/],
  [{ comment: 'x', email: 'me and you@example.org' }, /^That email address/],
])('sends nothing of %j', async (draft, message) => {
  // Requests of earlier tests are still in the list, so only an unchanged length shows that
  // nothing was sent.
  const before = backEnd.requests.length;
  expect(await submitFeedback(draft, { baseUrl: backEnd.url })).toMatchObject({
    message: expect.stringMatching(message),
  });
  expect(backEnd.requests).toHaveLength(before);
});
