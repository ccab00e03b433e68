import type { Message } from '../../storage';

// The group server tells nobody who is in a group, and lets go of whoever keeps silent for half a day. So where the
// station stands follows from the commands that it sent to the server and from the server's notices.

/** How long a subscription lasts after the last command or post that renewed it. */
export const NET_SUBSCRIPTION_MS = 43_200_000;

export type TalkMessage = Pick<Message, 'direction' | 'text' | 'state' | 'createdAt'>;

type GroupCommand =
  | { readonly kind: 'join' | 'keep' | 'leave' | 'post'; readonly group: string }
  | { readonly kind: 'describe'; readonly group: string; readonly description: string };

const KINDS = { J: 'join', K: 'keep', U: 'leave' } as const;

/** What a message to the server asks of it; null for anything that concerns no single group. */
export function readCommand(text: string): GroupCommand | null {
  const [, letter = '', name = ''] = /^([JKU])\s+([A-Z0-9]{2,20})$/i.exec(text.trim()) ?? [];
  if (name) return { kind: KINDS[letter.toUpperCase() as keyof typeof KINDS], group: name.toUpperCase() };
  const [, verb = '', group = '', words = ''] = /^(CQ|D)\s+([A-Z0-9]{2,20})\s+(\S.*)$/is.exec(text.trim()) ?? [];
  if (!group) return null;
  return verb.toUpperCase() === 'CQ'
    ? { kind: 'post', group: group.toUpperCase() }
    : { kind: 'describe', group: group.toUpperCase(), description: words };
}

/** Whether a message joins the group, stays in it or leaves it. */
export function isSubscriptionCommandFor(text: string, group: string): boolean {
  const command = readCommand(text);
  return command !== null && /^(?:join|keep|leave)$/.test(command.kind) && command.group === group.trim().toUpperCase();
}

export type GroupNotice =
  /** A post was passed on to so many members. */
  | { readonly kind: 'relayed'; readonly group: string; readonly members: number }
  | { readonly kind: 'removed'; readonly group: string }
  /** The station is in the group, which may be its own new one. */
  | { readonly kind: 'confirmed'; readonly group: string; readonly members: number | null; readonly created: boolean };

const NOTICE = /^N:([A-Z0-9]{2,20})\s+(.+)$/is;
const RELAYED = /^(\d+)\s+messages?\s+sent/i;
const REMOVED = /remov|no\s+such\s+group|not\s+in\s+group|not\s+a\s+member/i;
const CONFIRMED = /messages?\s+sent|now\s+monitoring|send\s+d\s/i;
const JOINED = /^now\s+monitoring\s+with\s+(\d+)\s+members?/i;
/** The server invites whoever has made a group by joining it to say what it is for. */
const CREATED = /^send\s+d\s/i;

/** What the server tells about the station and one group; null for everything else that it says. */
export function readNotice(text: string): GroupNotice | null {
  const [, name = '', notice = ''] = NOTICE.exec(text.trim()) ?? [];
  const group = name.toUpperCase();
  const relayed = RELAYED.exec(notice);
  if (relayed) return { kind: 'relayed', group, members: Number(relayed[1]) };
  if (REMOVED.test(notice)) return { kind: 'removed', group };
  if (!CONFIRMED.test(notice)) return null;
  const members = JOINED.exec(notice)?.[1];
  return { kind: 'confirmed', group, members: members ? Number(members) : null, created: CREATED.test(notice) };
}

/** The groups that the server has the station in, with the number of their members: "Member Of HOTG(57) HIKERS(4)". */
export const ROLL = /^member of\s*/i;
export const ROLL_ENTRY = /([A-Z0-9]{1,20})\((\d+)\)/g;
/** An answer that goes on in the next message. */
export const CONTINUES = /\s*\+$/;

/** Whether the server has the station in a group; null when the text doesn't tell. */
export function isOnRoll(text: string, group: string): boolean | null {
  const line = text.trim();
  if (!ROLL.test(line)) return null;
  const isListed = [...line.replace(ROLL, '').matchAll(ROLL_ENTRY)].some(([, name]) => name === group);
  return isListed || (CONTINUES.test(line) ? null : false);
}

/**
 * What has happened, in order, with the server's list of the station's groups in one piece. A command that waits or was
 * given up has changed nothing.
 */
export function inOrder<Item extends TalkMessage>(messages: readonly Item[]): readonly Item[] {
  const ordered = messages.filter(reached).sort(
    // The answer to a command may carry its time.
    (a, b) => a.createdAt - b.createdAt || Number(a.direction === 'in') - Number(b.direction === 'in'),
  );
  const whole: Item[] = [];
  for (const message of ordered) {
    const begun = whole.at(-1)?.text.trim() ?? '';
    const isCut = ROLL.test(begun) && CONTINUES.test(begun);
    const goesOn = isCut && message.direction === 'in' && !readNotice(message.text);
    if (goesOn) whole.push({ ...whole.pop()!, text: `${begun.replace(CONTINUES, '')} ${message.text.trim()}` });
    else whole.push(message);
  }
  return whole;
}

export function reached({ direction, state }: TalkMessage): boolean {
  return direction === 'in' || (state !== 'queued' && state !== 'failed' && state !== 'rejected');
}
