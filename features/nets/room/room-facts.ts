import { talkAsStation } from '../../../config/identities';
import { isYoungerThan } from '../../../foundation/time/stored-time';
import { isSubscriptionCommandFor, readCommand } from '../../../messaging/groups/group-talk';
import { deriveNetStatus, type NetStatus } from '../../../messaging/groups/net-status';
import type { Message } from '../../../storage';
import {
  type GroupDescription,
  groupCreatedAt,
  type HeadCount,
  latestGroupDescription,
  latestHeadCount,
  ownsGroup,
} from '../groups/my-groups';

/** From here on a subscription should be renewed. */
const SOON_MS = 3_600_000;
/** So long a question for the number of members may take. */
const ASKING_MS = 120_000;

/** Everything about a room that follows from what was said in it and to the group server. */
export interface RoomFacts {
  readonly status: NetStatus;
  readonly isIn: boolean;
  /** The start of the station's stay, while it is in the group. */
  readonly checkedInAt: number | null;
  readonly expiresSoon: boolean;
  readonly headCount: HeadCount | null;
  readonly isCounting: boolean;
  /** The last command that joined the group, stayed in it or left it. */
  readonly command: Message | null;
  /** That command waits to go out. */
  readonly pending: 'keep' | 'leave' | null;
  /** Null for a group that isn't the station's own. */
  readonly owned: OwnedGroup | null;
}

export interface OwnedGroup {
  readonly description: GroupDescription | null;
  readonly isNew: boolean;
  readonly lastDescribed: Message | null;
}

export function roomFacts(
  group: string,
  service: readonly Message[],
  posts: readonly Message[],
  station: { readonly callsign: string; readonly now: number },
): RoomFacts {
  const { callsign, now } = station;
  const ours = talkAsStation({ callsign }, service);
  const status = deriveNetStatus(group, ours, talkAsStation({ callsign }, posts), now);
  const isIn = status.membership === 'in';
  const headCount = latestHeadCount(group, service);
  const counted = newestSent(service, ({ text, state }) => /^L$/i.test(text.trim()) && isUnderWay(state));
  const command = newestSent(ours, ({ text }) => isSubscriptionCommandFor(text, group));
  const isLeave = command !== null && readCommand(command.text)?.kind === 'leave';
  return {
    status,
    isIn,
    checkedInAt: isIn ? status.checkedInAt : null,
    expiresSoon: status.expiresAt !== null && status.expiresAt - now <= SOON_MS,
    headCount,
    isCounting:
      counted !== null &&
      isYoungerThan(ASKING_MS, counted.createdAt, now) &&
      (!headCount || headCount.at < counted.createdAt),
    command,
    pending: command?.state !== 'queued' ? null : isLeave ? 'leave' : 'keep',
    owned: ownsGroup(group, ours, callsign, now)
      ? {
          description: latestGroupDescription(group, service),
          isNew: groupCreatedAt(group, ours) !== null,
          lastDescribed: newestSent(ours, ({ text }) => {
            const sent = readCommand(text);
            return sent?.kind === 'describe' && sent.group === group;
          }),
        }
      : null,
  };
}

function isUnderWay(state: Message['state']): boolean {
  return state !== 'failed' && state !== 'rejected';
}

function newestSent(messages: readonly Message[], isIt: (message: Message) => boolean): Message | null {
  return messages.findLast((message) => message.direction === 'out' && isIt(message)) ?? null;
}

/** Somebody who was heard in a room. */
export interface HeardOperator {
  readonly callsign: string;
  readonly last: number;
  readonly posts: number;
}

/** Who has posted since a time, the latest first; since ever without one. */
export function heardOperators(posts: readonly Message[], since: number | null): readonly HeardOperator[] {
  const heard = new Map<string, HeardOperator>();
  for (const { direction, peer, createdAt } of posts) {
    if (direction === 'out' || (since !== null && createdAt < since)) continue;
    const known = heard.get(peer);
    heard.set(peer, {
      callsign: peer,
      last: Math.max(createdAt, known?.last ?? 0),
      posts: (known?.posts ?? 0) + 1,
    });
  }
  return [...heard.values()].sort((a, b) => b.last - a.last);
}
