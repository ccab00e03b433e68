/*
 * Follows the status line of a command under a fake clock, so that an hour passes in no time. One
 * group of cases records which words the line shows and at which minute they change; the other
 * walks a relayed command from waiting to cancelled and sends it again.
 */
import { act, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EngineContext } from '../../engine/use-engine';
import type { Message } from '../../storage';
import { renderScreen } from '../../test/render-screen';
import { stillEngine } from '../../test/still-engine';
import { storedMessage } from '../../test/stored-message';
import { pass, press } from '../../test/use-screen';
import { SendStatus, type SendStatusProps } from './send-status';

const MINUTE = 60_000;
const NOON = Date.UTC(2027, 0, 1, 12);

beforeEach(() => void vi.useFakeTimers({ now: NOON }));
afterEach(() => void vi.useRealTimers());

/**
 * Creation and resolution share one moment, so both kinds of keeping time count from minute 0.
 */
const command = (state: Message['state']) =>
  storedMessage({ direction: 'out', text: 'WX Frankfurt', wireId: '01', state, createdAt: NOON, resolvedAt: NOON });
/**
 * One millisecond later than the command, since a reply must be strictly newer to count.
 */
const answer = storedMessage({ createdAt: NOON + 1 });

/** What the line says of the command as time goes by, "" once it has gone; each word once. */
function followed(props: SendStatusProps): readonly string[] {
  renderScreen(
    <EngineContext value={stillEngine({ deliveryDetail: async () => null })}>
      <SendStatus {...props} />
    </EngineContext>,
  );
  const said: string[] = [];
  // Reads the line before moving the clock, so a change during a minute is recorded at the next
  // one.
  for (let minute = 0; minute <= 90; minute++) {
    // Takes what stands between the first two separators: "WX Frankfurt · Delivered · …" gives
    // "Delivered". A line that has gone gives "".
    const [, word = ''] = / · ([^·]+) · /.exec(screen.queryByText(/^WX Frankfurt/)?.textContent ?? '') ?? [];
    if (said.at(-1)?.split('@')[0] !== word) said.push(`${word}@${minute}`);
    act(() => void vi.advanceTimersByTime(MINUTE));
  }
  return said;
}

// Redraws come 250 ms after their time, so the 15 minutes of a success end at 16, the 2 minutes of
// grace at 3 and the hour at 61.
test.each([
  ['answered', { message: command('acked'), thread: [answer] }, ['Delivered@0', '@16']],
  ['unanswered', { message: command('acked'), thread: [] }, ['Delivered@0', 'Delivered, no reply@3', '@61']],
  ['pending', { message: command('transmitted') }, ['Sent@0', '@61']],
  ['kept for good', { message: command('failed'), keepMs: Number.POSITIVE_INFINITY }, ['Not delivered@0']],
])('the line of a command that is %s', (_case, props, expected) => {
  expect(followed(props)).toEqual(expected);
});

test('a command that another device is to send says where it waits, and goes out again when that never sent it', async () => {
  const resendRelay = vi.fn(async () => {});
  // Reassigned further down; relayPending reads the variable at each call and so reports the new
  // set.
  let waiting = new Set(['relay']);
  const lease = { kind: 'elsewhere', station: 'Q0OWN', holderName: 'Shack', confirmedAt: NOON } as const;
  const engine = stillEngine({
    leaseHolder: 'Shack',
    lease: { ...lease, seenAt: NOON, holderHasRf: true, report: null },
    relayPending: async () => waiting,
    resendRelay,
  });
  const message = { ...command('queued'), id: 'relay', origin: 'relay' as const };
  renderScreen(
    <EngineContext value={engine}>
      <SendStatus message={message} />
    </EngineContext>,
  );
  await pass(10_000);
  screen.getByText(/Not yet sent to Shack/);
  waiting = new Set();
  await pass(3000);
  screen.getByText(/Waiting for Shack/);
  // seenAt stays at noon throughout, so the other device's silence grows with the clock.
  await pass(5 * MINUTE);
  screen.getByText(/^Shack has not checked in for 5m/);
  await pass(10 * MINUTE);
  screen.getByText(/Send cancelled/);
  await press('RETRY');
  // An expired relay goes through resendRelay; the engine's plain retry is for messages that
  // failed or were rejected.
  expect(resendRelay).toHaveBeenCalledWith('relay');
});
