import type { Thread } from '../../storage';
import type { PacketSession, PacketTranscript } from '../packet-sessions/packet-session';

/** A station that was spoken to, with the way that led there. */
export interface RecentStation {
  readonly remote: string;
  readonly at: number;
  readonly path: readonly string[];
  readonly channelId: string | null;
  /** The radio as it was called then. */
  readonly radio: string | null;
  /** Spoken to in a conversation, which goes on there. */
  readonly chat: boolean;
}

const RECENT_LIMIT = 8;

/** The stations spoken to last, each once, the latest first. */
export function recentStations(known: {
  readonly sessions: readonly PacketSession[];
  readonly transcripts: readonly PacketTranscript[];
  readonly chats: readonly Pick<Thread, 'peer' | 'lastActivityAt'>[];
  readonly limit?: number;
}): readonly RecentStation[] {
  const { sessions, transcripts, chats, limit = RECENT_LIMIT } = known;
  const spoken: readonly RecentStation[] = [
    ...sessions.map(({ remote, since, lines, path, channelId, chat }) => {
      return { remote, at: Math.max(since, lines.at(-1)?.at ?? since), path, channelId, radio: null, chat };
    }),
    ...transcripts.map(({ remote, endedAt, path, channelId = null, radio }) => {
      return { remote, at: endedAt, path, channelId, radio, chat: false };
    }),
    ...chats.map(({ peer, lastActivityAt }) => {
      return { remote: peer, at: lastActivityAt, path: [], channelId: null, radio: null, chat: true };
    }),
  ];
  const latest = new Map<string, RecentStation>();
  for (const station of spoken) {
    const name = station.remote.toUpperCase();
    if (station.at > (latest.get(name)?.at ?? Number.NEGATIVE_INFINITY)) latest.set(name, station);
  }
  return [...latest.values()].sort((one, other) => other.at - one.at).slice(0, limit);
}
