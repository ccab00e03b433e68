import { useEffect, useMemo, useRef, useState } from 'react';
import { formatCallsign, isOfCall, type Packet, parseLine } from '../../core';
import { useEngine, useEngineValue, usePackets, useStationsValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { timeOfDay } from '../../foundation/time/timing';
import type { PacketCopy, StoredPacket } from '../../storage';

/** A packet of the log: undefined while it is looked up, null when it is no longer there. */
export function useLoggedPacket(id: string): StoredPacket | null | undefined {
  const packetFor = useEngineValue((engine) => engine.packetFor);
  const ready = useEngineValue((engine) => engine.ready);
  const { packets } = usePackets();
  const found = useRef<StoredPacket>(undefined);
  const isNumber = id !== '' && Number.isFinite(Number(id));
  found.current ??= packets.find((packet) => String(packet.id) === id);
  // Before its log is open the station knows no packet at all.
  const asks = ready && isNumber && !found.current;
  const answer = useAnswer(asks ? 'packet.packetFor' : null, () => packetFor(Number(id)), [id, packetFor]);
  found.current ??= answer ?? undefined;
  return found.current ?? (isNumber ? answer : null);
}

/** The packet decoded at the time when it came: its own stamp may name no more than the hour. */
export function useDecoded({ raw, receivedAt }: Pick<StoredPacket, 'raw' | 'receivedAt'>): Packet | null {
  return useMemo(() => parseLine(raw, receivedAt), [raw, receivedAt]);
}

const FRESH_MS = 60_000;
const FRESH_WHEN_SENT_MS = 600_000;

/** The packet's later copies. For a while after the packet more of them may come. */
export function useCopies({ id, receivedAt, sentByUs }: StoredPacket): readonly PacketCopy[] {
  const copiesOf = useEngineValue((engine) => engine.copiesOf);
  const heard = usePackets();
  const isFresh = timeOfDay() - receivedAt < (sentByUs ? FRESH_WHEN_SENT_MS : FRESH_MS);
  const occasion = isFresh ? heard : null;
  const [copies, setCopies] = useState<readonly PacketCopy[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again on each occasion
  useEffect(() => {
    let wanted = true;
    const take = (answer: readonly PacketCopy[]) => {
      if (wanted) setCopies((before) => (before.length === answer.length ? before : answer));
    };
    detached('packet.copiesOf', copiesOf(id).then(take));
    return () => {
      wanted = false;
    };
  }, [id, copiesOf, occasion]);
  return copies;
}

export interface Neighbours {
  readonly older: number | null;
  readonly newer: number | null;
}

/** The packets of the same station before and after. Whoever looks at the newest one may wait for the next. */
export function useNeighbours({ id, source }: StoredPacket): Neighbours | undefined {
  const adjacentPackets = useEngineValue((engine) => engine.adjacentPackets);
  const newest = usePackets().packets.find((packet) => packet.source === source)?.id;
  const answer = useAnswer('packet.adjacent', () => adjacentPackets(id), [id, newest, adjacentPackets]);
  const known = useRef(answer);
  known.current = answer ?? known.current;
  return known.current;
}

/** The conversation that a message's packet belongs to. */
export function usePacketThread({ id, source, sentByUs }: StoredPacket, decoded: Packet | null): string | null {
  const { threadIdForPacket, identity } = useEngine();
  const message = decoded?.telemetryDefinition ? undefined : decoded?.message;
  const addressee = message?.addressee ?? '';
  const toUs = identity.call !== '' && addressee.split('-')[0] === identity.call;
  const wireId = (sentByUs || toUs) && message?.messageId ? message.messageId : null;
  const peer = sentByUs ? addressee : source;
  const ask = () => threadIdForPacket({ packetId: id, peer, wireId });
  return useAnswer(message ? 'packet.threadIdForPacket' : null, ask, [id, peer, wireId, threadIdForPacket]) ?? null;
}

/** What the station's telemetry means: null when it has never said so, undefined until that is known. */
export function useDefinitions(source: string, decoded: Packet | null) {
  const telemetryChannels = useEngineValue((engine) => engine.telemetryChannels);
  const place = decoded?.telemetry ? 'packet.telemetryChannels' : null;
  return useAnswer(place, () => telemetryChannels(source), [source, telemetryChannels]);
}

/** Where the station itself is. Its beacons may go out with another SSID than its messages, which tell no place. */
export function useOwnStation() {
  const identity = useEngineValue((engine) => engine.identity);
  return useStationsValue(({ stations }) => {
    const own = stations
      .filter(({ callsign }) => isOfCall(callsign, identity.call))
      .flatMap(({ callsign, latitude, longitude }) =>
        latitude === null || longitude === null ? [] : [{ callsign, latitude, longitude }],
      );
    return own.find(({ callsign }) => callsign === formatCallsign(identity)) ?? own[0] ?? null;
  });
}

/** What the station answers, undefined until then. Without a place nothing is asked. */
function useAnswer<T>(place: string | null, ask: () => Promise<T>, about: readonly unknown[]): T | undefined {
  const [answer, setAnswer] = useState<{ readonly value: T }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the question is about is what makes it a new one
  useEffect(() => {
    setAnswer(undefined);
    if (place === null) return;
    let wanted = true;
    const take = (value: T) => {
      if (wanted) setAnswer({ value });
    };
    detached(place, ask().then(take));
    return () => {
      wanted = false;
    };
  }, [place, ...about]);
  return answer?.value;
}
