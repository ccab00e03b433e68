/*
 * Drives the whole conversation screen against a still engine, some of whose methods each test
 * replaces with its own. `openConversation` sets the route's parameters, renders the screen and
 * hands back `become`, which swaps the stored messages and then raises `changedAt`, the signal on
 * which the screen reads them again. Where the order of events matters, a test keeps a promise's
 * resolver and settles it by hand inside `act`.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { DEFAULT_CONFIG } from '../../../config/app-config';
import type { AppEngine } from '../../../engine/app-engine';
import { EngineContext } from '../../../engine/use-engine';
import type { Published } from '../../../seam/service';
import type { Message } from '../../../storage';
import { renderScreen } from '../../../test/render-screen';
import { place, visits } from '../../../test/screen-router';
import { stillDevices } from '../../../test/still-devices';
import { type StillEngine, stillEngine } from '../../../test/still-engine';
import { storedMessage } from '../../../test/stored-message';
import { translate } from '../../../test/translate-page';
import { pass, press } from '../../../test/use-screen';
import { useActiveThread } from '../../threads/active-thread';
import { ThreadScreen } from './thread-screen';

// The midnight test fakes the clock; without this, the tests after it would run on a clock that
// stands still.
afterEach(() => void vi.useRealTimers());

const CONFIG = { ...DEFAULT_CONFIG, callsign: 'Q0OWN' };

/** A conversation whose messages the test can replace. Drafts outlive a test, so each writes to somebody else. */
async function openConversation(
  params: Record<string, string>,
  messages: readonly Message[],
  shown: Partial<AppEngine>,
  changedAt: number | null = 1,
) {
  // Looked up by `messagesFor` at each call, so `become` can change the answer without building
  // another engine.
  let current = messages;
  const engine = stillEngine(
    {
      config: CONFIG,
      messagesFor: async () => current,
      longMessagesTo: async () => null,
      deliveryDetail: async () => null,
      ...shown,
    },
    { threads: { changedAt } },
  );
  place.params = params;
  renderScreen(
    <EngineContext value={engine}>
      <ThreadScreen />
    </EngineContext>,
  );
  // Lets reads that resolve at once finish, so that a test begins with their messages on screen.
  await act(async () => {});
  return {
    engine,
    async become(next: readonly Message[]) {
      // Swapped before the signal goes out, so that the read which the signal starts finds the new
      // messages.
      current = next;
      await act(async () => changeThreads(engine));
    },
  };
}

/**
 * Raises `changedAt` by one. Null becomes 1, which is how a test lets the list of conversations
 * arrive late.
 */
function changeThreads(engine: StillEngine): void {
  const threads = engine.threads as Published<ReturnType<typeof engine.threads.get>>;
  threads.update((view) => ({ ...view, changedAt: (view.changedAt ?? 0) + 1 }));
}

const box = () => screen.getByRole<HTMLTextAreaElement>('textbox');
const type = (text: string) => fireEvent.change(box(), { target: { value: text } });

test('words that can’t be sent come back, above what was typed meanwhile', async () => {
  // Holds the promise's own `reject` once `send` has been called, so the test decides when the
  // refusal comes.
  let refuse = (_reason: Error) => {};
  const send = vi.fn(() => new Promise<void>((_, reject) => (refuse = reject)));
  await openConversation({ id: 'direct:Q1ABC' }, [], { send });

  type('  hi ');
  await press('Send');
  expect(send).toHaveBeenCalledWith('Q1ABC', 'hi', undefined);
  expect(box().value).toBe('');

  // The first message is still on its way, so pressing Send now must neither start a second one
  // nor clear the box.
  type('more');
  await press('Send');
  expect(send).toHaveBeenCalledTimes(1);
  await act(async () => refuse(new Error('refused')));
  // The words return as they were typed, spaces included, although `hi` was sent trimmed.
  expect(box().value).toBe('  hi \nmore');
});

test('Enter sends a message, but not while it ends a word of an input method, as Safari tells it', async () => {
  const send = vi.fn(async () => {});
  await openConversation({ id: 'direct:Q9ABC' }, [], { send });
  type('了解');
  // Key code 229 marks a key that the input method is handling. Safari may report the Enter that
  // ends a composition this way, and only the code tells it from an ordinary Enter, which has 13.
  await act(async () => fireEvent.keyDown(box(), { key: 'Enter', keyCode: 229 }));
  expect(send).not.toHaveBeenCalled();
  await act(async () => fireEvent.keyDown(box(), { key: 'Enter', keyCode: 13 }));
  expect(send).toHaveBeenCalledOnce();
});

test('nothing is sent, and nothing lost, before the station is ready and its messages tell whom to answer', async () => {
  const send = vi.fn(async () => {});
  let answer = (_: readonly Message[]) => {};
  const messagesFor = () =>
    new Promise<readonly Message[]>((resolve) => {
      answer = resolve;
    });
  // Two things are held back, readiness and the answer to the first read. The test releases them
  // one after the other and finds the text still in the box in between.
  const { engine } = await openConversation({ id: 'direct:Q2XYZ' }, [], { send, messagesFor, ready: false });
  type('from a notification');
  await press('Send');
  expect(box().value).toBe('from a notification');
  await act(async () => engine.show({ ready: true }));
  await press('Send');
  expect(send).not.toHaveBeenCalled();
  // The thread is filed under the bare callsign, but Q2XYZ-7 wrote the message, so the reply has
  // to go there.
  await act(async () => answer([storedMessage({ peer: 'Q2XYZ-7' })]));
  await press('Send');
  expect(send).toHaveBeenCalledExactlyOnceWith('Q2XYZ-7', 'from a notification', undefined);
});

test('what was typed waits in its conversation, whichever way that is opened', async () => {
  await openConversation({ id: 'direct:Q3ABC', to: 'Q3ABC-7' }, [], {});
  type('half a sentence');
  // Unmounting throws away the screen's own state, so the text has to come from a draft kept
  // outside it. The second opening has no `to`, which shows that the draft doesn't depend on it.
  cleanup();
  await openConversation({ id: 'direct:Q3ABC' }, [], {});
  expect(box().value).toBe('half a sentence');
});

test('a reply goes to the callsign that wrote last, and as the one that it wrote to', async () => {
  const send = vi.fn(async () => {});
  const extraIdentities = [{ callsign: 'Q0OWN-5', ack: true, mergeThreads: true as const }];
  const first = storedMessage({ peer: 'Q1ABC-7', own: 'Q0OWN', createdAt: 1 });
  // The link names its address in lower case; the screen turns it into Q1ABC-3, which is preferred
  // to Q1ABC-7, the last to write, until something newer comes in.
  const { become } = await openConversation({ id: 'direct:Q1ABC', to: 'q1abc-3' }, [first], {
    send,
    config: { ...CONFIG, extraIdentities },
  });
  const sendTo = async () => {
    type('73');
    await press('Send');
    return send.mock.lastCall;
  };
  expect(await sendTo()).toEqual(['Q1ABC-3', '73', undefined]);
  // A newer inbound message clears the address that the link had picked, so the reply follows
  // Q1ABC-9. It was written to Q0OWN-5, which is why the answer is sent as that identity.
  await become([first, storedMessage({ peer: 'Q1ABC-9', own: 'Q0OWN-5', createdAt: 2 })]);
  expect(await sendTo()).toEqual(['Q1ABC-9', '73', { as: 'Q0OWN-5' }]);
});

test('a text message names its reader, whose name counts', async () => {
  const send = vi.fn(async () => {});
  await openConversation({ id: 'sms:5551234' }, [], { send });
  screen.getByText('58 left');
  type('hi');
  await press('Send');
  expect(send).toHaveBeenCalledWith('SMS', '@5551234 hi', undefined);
});

test('an e-mail that Winlink doesn’t take without a subject can be written where there is a field for it', async () => {
  // The refusal is a resolved value, not a rejection: the text is the problem that the screen
  // shows.
  vi.spyOn(stillDevices.winlink, 'sendMail').mockResolvedValue('Subject is required.');
  await openConversation({ id: 'email:sam@example.com' }, [], {});
  type('One\nTwo');
  await press('Send');
  screen.getByText('Subject is required.');
  await press('Open Winlink', 'link');
  expect(visits.at(-1)?.to).toEqual({ pathname: '/winlink', params: { to: 'sam@example.com' } });
  expect(box().value).toBe('One\nTwo');
});

test('of a long message a part that didn’t arrive is shown and sent again by itself', async () => {
  const retry = vi.fn(async () => {});
  const part = (partIndex: number, state: Message['state']) =>
    storedMessage({ direction: 'out', wireId: `0${partIndex}`, groupId: 'g', partIndex, partTotal: 2, state });
  const [arrived, lost] = [part(1, 'acked'), part(2, 'failed')];
  const { become } = await openConversation({ id: 'direct:N1PEER' }, [arrived, lost], { retry });
  // A failed part makes the message show its parts unasked, so there is no button for unfolding
  // them.
  expect(screen.queryByRole('button', { name: 'Show each of the 2 parts' })).toBeNull();
  await press('RETRY');
  expect(retry).toHaveBeenCalledWith(lost.id);
  // With the failure gone the parts are folded again, and the button is back.
  await become([arrived, { ...lost, state: 'transmitted' }]);
  await press('Show each of the 2 parts');
  screen.getByRole('article', { name: 'part 2 of 2, Sent' });
});

test('a long message is stopped once none of its parts waits any more', async () => {
  const part = (partIndex: number, cancelledAt: number | null) =>
    storedMessage({ direction: 'out', groupId: 'g', partIndex, partTotal: 3, state: 'queued', cancelledAt });
  // Two parts are stopped but the third still waits, so the message as a whole counts as queued
  // until that one is stopped too.
  const [first, second, third] = [part(1, 1), part(2, 1), part(3, null)];
  const { become } = await openConversation({ id: 'direct:N1PEER' }, [first, second, third], {});
  screen.getByText(/ · Queued$/);
  await become([first, second, { ...third, cancelledAt: 1 }]);
  screen.getByText(/ · Stopped$/);
});

test('messages of today are yesterday’s after midnight', async () => {
  // Months count from zero, so 5 is June. The clock starts a minute before midnight, and the 90
  // seconds below take it half a minute past.
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 23, 59) });
  await openConversation({ id: 'direct:N1PEER' }, [storedMessage({ createdAt: Date.now() })], {});
  screen.getByText('TODAY');
  await pass(90_000);
  screen.getByText('YESTERDAY');
});

test('whoever sends a group a long message is named like everybody else', async () => {
  // No group id or part index is passed, just the `(1/2)` and `(2/2)` at the end of the text.
  const part = (partIndex: number) =>
    storedMessage({ peer: 'N2LONG', text: `words (${partIndex}/2)`, threadId: 'group:CLUB' });
  await openConversation({ id: 'group:CLUB' }, [storedMessage({ threadId: 'group:CLUB' }), part(1), part(2)], {});
  screen.getByRole('button', { name: 'Show each of the 2 parts' });
  screen.getByText('N2LONG');
});

test('what a stranger writes doesn’t turn round the time beside it', async () => {
  // U+202E makes the text after it run from right to left. The screen must drop it, or the time in
  // the same line would be reversed as well.
  await openConversation({ id: 'direct:N1PEER' }, [storedMessage({ text: 'back \u202eto front' })], {});
  screen.getByText(/back to front/);
});

test('messages show though the channel changes before they are read', async () => {
  // Keeps the resolver of each read in the order of asking, so that the first can be answered
  // after a second has been asked.
  const answers: ((messages: readonly Message[]) => void)[] = [];
  const messagesFor = () => new Promise<readonly Message[]>((answer) => answers.push(answer));
  const { become } = await openConversation({ id: 'direct:N1PEER' }, [], { messagesFor });
  await become([]);
  // The second read is still open, so this older answer is the newest there is and has to show. If
  // only the latest question counted, a busy channel could keep the screen empty.
  await act(async () => answers[0]?.([storedMessage({ text: 'read at last' })]));
  screen.getByText(/read at last/);
});

test('a link is taken at its word until the list of conversations is there', async () => {
  // With `changedAt` null the list hasn't been read, so a missing record proves nothing yet and
  // the screen stays where it is.
  const { become } = await openConversation({ id: 'direct:Q1ABC-7' }, [], {}, null);
  expect(visits).toEqual([]);
  await become([]);
  const grouped = { pathname: '/thread/[id]', params: { id: 'direct:Q1ABC', to: 'Q1ABC-7' } };
  expect(visits).toEqual([{ how: 'replace', to: grouped }]);
});

test('lines of a packet chat go over its session, and stay in the box until it takes them', async () => {
  const session = (id: number, state: string, channelId: string) => ({
    id,
    remote: 'Q1BBS',
    path: ['Q1DIG', 'Q2DIG'],
    chat: true,
    channelId,
    lines: [],
    status: { state, retry: 0, retries: 10, unacked: 0, queued: 0 },
  });
  const connect = vi.fn(async () => ({ problem: 'busy' }));
  let answer = (_taken: boolean) => {};
  const send = vi.fn(() => new Promise<boolean>((resolve) => (answer = resolve)));
  const radios = ['first', 'second'].map((id) => ({ id, connected: true }));
  // The one session has ended. Connecting again takes its path, joined with commas, and its
  // channel, `second`, although another radio comes first.
  const packet = { sessions: [session(1, 'disconnected', 'second')], radios, connect, send };
  const shown = { packet } as unknown as Partial<AppEngine>;
  const { engine } = await openConversation({ id: 'packet:Q1BBS' }, [], shown);
  type('too early');
  await press('Send');
  expect(send).not.toHaveBeenCalled();
  await press('Connect to Q1BBS', 'link');
  expect(connect).toHaveBeenCalledWith({ remote: 'Q1BBS', path: 'Q1DIG,Q2DIG', channelId: 'second', chat: true });
  screen.getByText('You are already connected to that station.');

  // The live session stands beside the ended one for the same station, and the line below has to
  // go to id 2.
  const live = { ...packet, sessions: [session(2, 'connected', 'first'), ...packet.sessions] };
  await act(async () => engine.show({ packet: live } as unknown as Partial<AppEngine>));
  type('hello');
  await press('Send');
  // The session hasn't answered for the first line yet, so this second press must not send it
  // twice.
  await press('Send');
  expect(send.mock.calls).toEqual([[2, 'hello']]);
  await act(async () => answer(false));
  expect(box().value).toBe('hello');
  await press('Send');
  type('hello again');
  await act(async () => answer(true));
  // Only what the session took leaves the box: `hello again` without `hello` is ` again`, so words
  // typed during the wait are kept.
  expect(box().value).toBe(' again');
});

/**
 * Marks a conversation as active without drawing it, so the test below sees only the effect of
 * mounting and leaving.
 */
function Shown({ id }: { readonly id: string }) {
  useActiveThread(id);
  return null;
}

test('a conversation that opens over another one stays the one on screen', () => {
  const setActiveThread = vi.fn(async () => {});
  const engine = stillEngine({ setActiveThread, markRead: async () => {} });
  const tree = (ids: readonly string[]) => (
    <EngineContext value={engine}>
      {ids.map((id) => (
        <Shown key={id} id={id} />
      ))}
    </EngineContext>
  );
  const { rerender } = renderScreen(tree(['direct:A']));
  rerender(tree(['direct:A', 'direct:B']));
  // The lower conversation goes while the upper one stays. Its clean-up must not report that
  // nothing is on screen; null is due only after the last one has left.
  rerender(tree(['direct:B']));
  expect(setActiveThread).toHaveBeenLastCalledWith(['direct:B']);
  rerender(tree([]));
  expect(setActiveThread).toHaveBeenLastCalledWith(null);
});

test('a message shows which links did not take it while that matters', async () => {
  const sent = storedMessage({ id: 'sent', direction: 'out', text: 'need help', state: 'transmitted' });
  // Keyed by message id and then by link, with the words to show as the value.
  const missedLinks = new Map([['sent', new Map([['tnc', 'Radio: off']])]]);
  const { become } = await openConversation({ id: 'direct:Q1ABC' }, [sent], { missedLinks });
  screen.getByText('Not sent everywhere — Radio: off');
  // The entry in `missedLinks` is still there; the note goes because an acknowledged message has
  // arrived, whichever link carried it.
  await become([{ ...sent, state: 'acked' }]);
  expect(screen.queryByText(/Not sent everywhere/)).toBeNull();
});

test('a page that the browser translates tells of a message that has arrived', async () => {
  const sent = storedMessage({ direction: 'out', text: 'hi', wireId: '1', state: 'transmitted', attempts: 2 });
  const { become } = await openConversation({ id: 'direct:N1PEER' }, [sent], {});
  const bubble = screen.getByRole('article');
  // Translating a page in the browser can replace the text nodes that React holds, after which its
  // updates may no longer be seen. The same bubble therefore has to show the new state afterwards.
  translate(bubble);
  await become([{ ...sent, state: 'acked' }]);
  expect(bubble.textContent).toMatch(/· Delivered$/);
});
