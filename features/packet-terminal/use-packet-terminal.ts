import type { Href } from 'expo-router';
import { useEngineValue } from '../../engine/use-engine';
import { threadRowRoute } from '../../messaging/thread-routes';
import { packetThreadId } from '../../storage';
import { pushRow } from '../../ui';
import type { PacketConnectOptions, PacketConnectResult } from '../packet-sessions/packet-session';

export type DialProblem = Extract<PacketConnectResult, { readonly problem: string }>['problem'];

/** A radio's name by the id of its channel. One that is gone is called as it was then, where that is known. */
export function useChannelName(): (channelId: string, then?: string | null) => string {
  const channels = useEngineValue(({ config }) => config.channels);
  return (channelId, then) => channels.find(({ id }) => id === channelId)?.name || then || channelId;
}

/** The ids of the radios that can carry a session now. */
export function useConnectedRadios(): readonly string[] {
  const radios = useEngineValue(({ packet }) => packet.radios);
  return radios.filter(({ connected }) => connected).map(({ id }) => id);
}

/** Sessions that are conversations go on among the messages. */
export function openPacketChat(remote: string): void {
  openPacketThread(packetThreadId(remote));
}

export function openPacketThread(threadId: string): void {
  pushRow(threadRowRoute(threadId) as Href);
}

/** Calls a station and opens what comes of it; answers what is in the way. */
export function useDial(openSession: (id: number) => void) {
  const packet = useEngineValue((engine) => engine.packet);

  return async (to: Omit<PacketConnectOptions, 'chat'>): Promise<DialProblem | null> => {
    const remote = to.remote.trim().toUpperCase();
    const isRemote = (station: { readonly remote: string }) => station.remote.toUpperCase() === remote;
    // To call a station that is calling means to answer it, and that makes a conversation.
    const isCalling = packet.calls.some((call) => isRemote(call) && call.channelId === to.channelId);
    const result = await packet.connect(to);
    if ('id' in result) {
      if (isCalling) openPacketChat(remote);
      else openSession(result.id);
      return null;
    }
    const live = packet.sessions.find((session) => isRemote(session) && session.status.state !== 'disconnected');
    if (result.problem !== 'busy' || !live) return result.problem;
    if (live.chat) openPacketChat(remote);
    else openSession(live.id);
    return null;
  };
}
