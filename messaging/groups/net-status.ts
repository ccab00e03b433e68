import { inOrder, isOnRoll, NET_SUBSCRIPTION_MS, readCommand, readNotice, type TalkMessage } from './group-talk';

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
  serviceMessages: readonly TalkMessage[],
  posts: readonly TalkMessage[],
  now: number,
): NetStatus {
  const name = group.toUpperCase();
  const sent = new Set(posts.filter(({ direction }) => direction === 'out'));
  let status = UNKNOWN;
  for (const message of inOrder([...serviceMessages, ...sent])) {
    const event = sent.has(message) ? RENEWED : eventOf(message, name);
    if (event) status = after(status, event, message.createdAt);
  }
  const { membership, since } = status;
  if (membership !== 'in' || since === null) return status;
  const expiresAt = since + NET_SUBSCRIPTION_MS;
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
  const goesOn = membership === 'in' && since !== null && at - since < NET_SUBSCRIPTION_MS;
  return {
    ...status,
    membership: 'in',
    since: at,
    confirmed,
    subscribers: subscribers ?? status.subscribers,
    checkedInAt: goesOn ? checkedInAt : at,
  };
}

/** What a message to or from the server changes for the group; null for nothing. */
function eventOf({ direction, text, state }: TalkMessage, group: string): NetEvent | null {
  // Being on the list prolongs nothing.
  if (direction === 'in' && isOnRoll(text, group) === false) return { kind: 'left', confirmed: true };
  const said = direction === 'out' ? readCommand(text) : readNotice(text);
  if (said?.group !== group) return null;
  switch (said.kind) {
    case 'leave':
      return { kind: 'left', confirmed: false };
    case 'removed':
      return { kind: 'left', confirmed: true };
    case 'join':
    case 'keep':
      return { kind: 'renewed', confirmed: state === 'acked' };
    case 'relayed':
      return { kind: 'renewed', confirmed: true, subscribers: said.members };
    case 'confirmed':
      return { kind: 'renewed', confirmed: true };
    default:
      // Posts stand in the group's own conversation.
      return null;
  }
}
