import type { Message } from '../../storage';

// The group server tells nobody who is in a group, and lets go of whoever keeps silent for half a day. So membership
// follows from the commands that were sent to it and from its notices.

const SUBSCRIPTION_MS = 43_200_000;

type NetMessage = Pick<Message, 'direction' | 'text' | 'state' | 'createdAt'>;

export interface NetStatus {
  readonly membership: 'in' | 'out' | 'unknown';
  /** The latest renewal. */
  readonly since: number | null;
  readonly expiresAt: number | null;
  /** The server has said so. */
  readonly confirmed: boolean;
  readonly lapsed: boolean;
  readonly subscribers: number | null;
  /** The start of the unbroken membership. */
  readonly checkedInAt: number | null;
}

const UNKNOWN: NetStatus = {
  membership: 'unknown',
  since: null,
  expiresAt: null,
  confirmed: false,
  lapsed: false,
  subscribers: null,
  checkedInAt: null,
};

/** Where the station stands with a group, by the server's conversation and the station's own posts in the group. */
export function deriveNetStatus(
  group: string,
  serviceMessages: readonly NetMessage[],
  posts: readonly NetMessage[],
  now: number,
): NetStatus {
  const name = group.toUpperCase();
  const events = [
    ...serviceMessages.map((message) => ({ message, event: eventOf(message, name) })),
    ...posts.filter(({ direction }) => direction === 'out').map((message) => ({ message, event: RENEWED })),
  ];
  let status = UNKNOWN;
  for (const { message, event } of events.filter(({ message }) => hasReached(message)).sort(byTime)) {
    if (event) status = after(status, event, message.createdAt);
  }
  const { membership, since } = status;
  if (membership !== 'in' || since === null) return status;
  const expiresAt = since + SUBSCRIPTION_MS;
  if (now < expiresAt) return { ...status, expiresAt };
  return { ...status, membership: 'out', since: null, confirmed: false, lapsed: true };
}

interface NetEvent {
  readonly kind: 'renewed' | 'left';
  readonly confirmed: boolean;
  readonly subscribers?: number;
}

const RENEWED: NetEvent = { kind: 'renewed', confirmed: false };

function after(status: NetStatus, { kind, confirmed, subscribers }: NetEvent, at: number): NetStatus {
  if (kind === 'left') return { ...status, membership: 'out', since: null, confirmed };
  const { membership, since, checkedInAt } = status;
  const goesOn = membership === 'in' && since !== null && at - since < SUBSCRIPTION_MS;
  return {
    ...status,
    membership: 'in',
    since: at,
    confirmed,
    subscribers: subscribers ?? status.subscribers,
    checkedInAt: goesOn ? checkedInAt : at,
  };
}

const COMMAND = /^([JKU])\s+([A-Z0-9]{2,20})$/i;
const NOTICE = /^N:([A-Z0-9]{2,20})\s+(.+)$/is;
const RELAYED = /^(\d+)\s+messages?\s+sent/i;
const REMOVED = /remov|no\s+such\s+group|not\s+in\s+group|not\s+a\s+member/i;
const CONFIRMED = /messages?\s+sent|now\s+monitoring|send\s+d\s/i;

/** What a message to or from the server changes for the group; null for nothing. */
function eventOf({ direction, text, state }: NetMessage, group: string): NetEvent | null {
  if (direction === 'out') {
    const [, command, name] = COMMAND.exec(text.trim()) ?? [];
    if (name?.toUpperCase() !== group) return null;
    return command?.toUpperCase() === 'U'
      ? { kind: 'left', confirmed: false }
      : { kind: 'renewed', confirmed: state === 'acked' };
  }
  const [, name, notice = ''] = NOTICE.exec(text.trim()) ?? [];
  if (name?.toUpperCase() !== group) return null;
  const relayed = RELAYED.exec(notice);
  if (relayed) return { kind: 'renewed', confirmed: true, subscribers: Number(relayed[1]) };
  if (REMOVED.test(notice)) return { kind: 'left', confirmed: true };
  return CONFIRMED.test(notice) ? { kind: 'renewed', confirmed: true } : null;
}

/** A command that waits or was given up has changed nothing. */
function hasReached({ direction, state }: NetMessage): boolean {
  return direction === 'in' || (state !== 'queued' && state !== 'failed' && state !== 'rejected');
}

/** The answer to a command may carry its time. */
function byTime({ message: a }: { readonly message: NetMessage }, { message: b }: { readonly message: NetMessage }) {
  return a.createdAt - b.createdAt || Number(a.direction === 'in') - Number(b.direction === 'in');
}
