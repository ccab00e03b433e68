import { useEffect, useState } from 'react';
import { talkAsStation } from '../../../config/identities';
import { useEngineValue, useThreadsValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { GROUP_SERVER_THREAD } from '../../../messaging/groups/group-names';
import { deriveNetStatus } from '../../../messaging/groups/net-status';
import type { Message } from '../../../storage';

/** The nets that the station has left, or that have let go of it. */
export function useLeftNets(now: number): ReadonlySet<string> {
  const nets = useThreadsValue(({ threads }) => threads.filter(({ kind }) => kind === 'net').map(({ peer }) => peer));
  const callsign = useEngineValue(({ config }) => config.callsign);
  const messages = talkAsStation({ callsign }, useServerMessages(nets.length > 0));
  const hasLeft = (net: string) => deriveNetStatus(net, messages, [], now).membership === 'out';
  return new Set(messages.length === 0 ? [] : nets.filter(hasLeft));
}

/** The conversation with the group server, read anew whenever something has happened in it. */
function useServerMessages(wanted: boolean): readonly Message[] {
  const messagesFor = useEngineValue((engine) => engine.messagesFor);
  const changedAt = useThreadsValue(
    ({ threads }) => threads.find(({ id }) => id === GROUP_SERVER_THREAD)?.lastActivityAt ?? null,
  );
  const [messages, setMessages] = useState<readonly Message[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: read anew whenever something has happened there
  useEffect(() => {
    if (!wanted) return;
    let current = true;
    const keep = (answer: readonly Message[]) => {
      if (current) setMessages(answer);
    };
    detached('messages.leftNets', messagesFor(GROUP_SERVER_THREAD).then(keep));
    return () => {
      current = false;
    };
  }, [wanted, changedAt, messagesFor]);
  return messages;
}
