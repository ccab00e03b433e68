/*
 * Checks what the user is told about a stopped message, and which messages may be sent again. Each
 * row of the first table pairs a state and its two times with the label and the start of the
 * explanation.
 */
import { expect, test } from 'vitest';
import { canRetransmit, canStopDelivery, describeStopOutcome, stopLabel } from './delivery-status';

test.each([
  ['queued', null, null, 'Stopped', 'Stopped before anything was sent.'],
  ['transmitted', 1, null, 'Sent · Stopped', 'You stopped this, but a copy had already gone out'],
  ['digipeated', 1, 2, 'Digipeated · Stopped', 'You stopped this, but a digipeater had already repeated it.'],
  ['acked', 1, 2, 'Delivered · Stopped', 'You stopped this, but it had already been delivered'],
  ['rejected', null, null, 'Rejected · Stopped', 'You stopped this, but the recipient had already received it'],
] as const)('a stopped message that was "%s" says how far it had come', (state, sent, digipeated, label, outcome) => {
  const message = { state, cancelledAt: 3, transmittedAt: sent, digipeatedAt: digipeated };
  expect(stopLabel(message)).toBe(label);
  expect(describeStopOutcome(message)).toContain(outcome);
  expect(canStopDelivery(message)).toBe(false);
});

test.each([
  ['message', 'direct:N1PEER', true],
  ['message', 'APP:support', false],
  ['bulletin', 'bulletin:general', false],
])('whether a %s of %s can be sent again: %s', (kind, threadId, expected) => {
  expect(canRetransmit({ kind, threadId })).toBe(expected);
});
