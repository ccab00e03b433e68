/*
 * Builds complete message records for tests from fixed defaults, a module-wide counter and the
 * fields a test passes in.
 */
import type { Message } from '../storage';

/**
 * Shared by all calls in the module: unless changed, the first message gets id in:test:1 and
 * createdAt 1, and later ones count up.
 */
let made = 0;

/** For tests: a received message as the store gives it, changed where the test needs it. */
export function storedMessage(changes: Partial<Message> = {}): Message {
  made++;
  return {
    id: `in:test:${made}`,
    threadId: 'direct:N1PEER',
    direction: 'in',
    kind: 'message',
    peer: 'N1PEER',
    own: 'Q0OWN',
    text: 'hello',
    wireId: null,
    state: null,
    attempts: 0,
    createdAt: made,
    transmittedAt: null,
    digipeatedAt: null,
    resolvedAt: null,
    transmittedVia: null,
    digipeatedVia: null,
    resolvedVia: null,
    cancelledAt: null,
    groupId: null,
    partIndex: null,
    partTotal: null,
    packetId: null,
    readAt: null,
    editedAt: null,
    origin: null,
    sentBy: null,
    attachment: null,
    failureReason: null,
    tocall: null,
    via: null,
    ...changes,
  };
}
