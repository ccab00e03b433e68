import { appThreadLabel } from '../../../messaging/app-mail';
import { appMailThread, type DeliveryState, type Message } from '../../../storage';

/** What the operator has heard of already. */
export interface ThreadSnapshot {
  readonly states: ReadonlyMap<string, DeliveryState | null>;
  /** When the newest message was made; minus infinity without one. */
  readonly newest: number;
}

export type ThreadAnnouncement =
  | { readonly kind: 'incoming'; readonly from: string; readonly text: string }
  | { readonly kind: 'delivered' | 'rejected' | 'failed'; readonly text: string };

const OUTCOMES: ReadonlyMap<DeliveryState | null, 'delivered' | 'rejected' | 'failed'> = new Map([
  ['acked', 'delivered'],
  ['rejected', 'rejected'],
  ['failed', 'failed'],
]);

export function snapshotOf(messages: readonly Message[]): ThreadSnapshot {
  return {
    states: new Map(messages.map(({ id, state }) => [id, state])),
    newest: Math.max(...messages.map(({ createdAt }) => createdAt)),
  };
}

/** What has happened since. What is there at the first look is no news. */
export function threadAnnouncements(
  before: ThreadSnapshot | null,
  messages: readonly Message[],
): readonly ThreadAnnouncement[] {
  if (!before) return [];
  return messages.flatMap((message): ThreadAnnouncement[] => {
    const { id, threadId, direction, state, createdAt, peer, text } = message;
    const known = before.states.has(id);
    if (direction === 'in') {
      if (known || createdAt <= before.newest) return [];
      // Mail from the makers has no callsign.
      const makers = appMailThread(threadId);
      return [{ kind: 'incoming', from: makers ? appThreadLabel(makers) : peer, text }];
    }
    const kind = OUTCOMES.get(state);
    return kind && known && before.states.get(id) !== state ? [{ kind, text }] : [];
  });
}
