import { useRef } from 'react';
import { formatCallsign } from '../../../core';
import { useEngineValue, usePackets, useStationsValue, useThreadsValue } from '../../../engine/use-engine';
import { baseCallsign, conversationRoute, type ThreadRoute } from '../../../messaging/thread-routes';
import type { Message, Station, StoredPacket, TrackPoint } from '../../../storage';
import { useAnswer } from '../use-answer';
import { addresseeField, type HeardMessage, heardMessages } from './heard-messages';

/** A station as it was last heard; null when it never was. */
export function useHeardStation(callsign: string): Station | null {
  const stationSsids = useEngineValue((engine) => engine.stationSsids);
  const listed = useStationsValue(({ stations }) => stations.find((station) => station.callsign === callsign) ?? null);
  // The list ends with the ten thousandth, and the station remembers more.
  const ask = listed ? null : () => stationSsids(callsign);
  const stored = useAnswer('station.stored', ask, [callsign, stationSsids], NONE);
  return listed ?? stored.find((station) => station.callsign === callsign) ?? null;
}

/** Every position that a station has reported, the oldest first. A week of them is read once, and then what is new. */
export function useTrack(callsign: string, heardAt: number | null): readonly TrackPoint[] {
  const stationTrackFull = useEngineValue((engine) => engine.stationTrackFull);
  // Recordings bring older positions.
  const subject = useEngineValue(({ capturesImported }) => `${callsign}/${capturesImported}`);
  const known = useRef<{ readonly of: string; readonly track: readonly TrackPoint[] }>({ of: subject, track: NONE });
  async function ask(): Promise<readonly TrackPoint[]> {
    const held = known.current.of === subject ? known.current.track : NONE;
    const track = (await withNewPoints(held)) ?? (await stationTrackFull(callsign));
    known.current = { of: subject, track };
    return track;
  }
  /** Null when the log is no longer the one that these are from. */
  async function withNewPoints(held: readonly TrackPoint[]): Promise<readonly TrackPoint[] | null> {
    const newest = held.at(-1);
    if (!newest) return null;
    // A clock that was ahead has left times that are still to come.
    const since = Math.min(newest.at, heardAt ?? newest.at);
    const read = await stationTrackFull(callsign, since);
    if (!read.some(({ at, packetId }) => at === newest.at && packetId === newest.packetId)) return null;
    return [...held.filter(({ at }) => at < since), ...read];
  }
  return useAnswer('station.track', ask, [subject, heardAt, stationTrackFull], NONE);
}

const NONE: readonly never[] = [];

/** The other stations with the same call. */
export function useOtherSsids(callsign: string): readonly Station[] {
  const stationSsids = useEngineValue((engine) => engine.stationSsids);
  const base = baseCallsign(callsign);
  // Those that were heard lately tell when one of them is heard again.
  const heard = useStationsValue(({ stations }) =>
    stations.filter((station) => station.callsign.startsWith(base) && baseCallsign(station.callsign) === base),
  );
  const all = useAnswer('station.ssids', () => stationSsids(callsign), [callsign, heard, stationSsids], NONE);
  return all.filter((station) => station.callsign !== callsign);
}

const PACKETS_LISTED = 50;

/** The newest packets of a station. */
export function useStationPackets(callsign: string, heardAt: number | null): readonly StoredPacket[] {
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const { packets } = usePackets();
  const ask = () => listPackets({ source: callsign, limit: PACKETS_LISTED });
  const stored = useAnswer('station.packets', ask, [callsign, heardAt, listPackets], null);
  return stored ?? packets.filter(({ source }) => source === callsign).slice(0, PACKETS_LISTED);
}

/** The conversation with a station, and where it opens. */
export function useStationConversation(callsign: string): {
  readonly route: ThreadRoute;
  /** The oldest first. */
  readonly messages: readonly Message[];
} {
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  const messagesFor = useEngineValue((engine) => engine.messagesFor);
  const route = conversationRoute(callsign, groupSsids);
  const { id, to } = route.params;
  const thread = useThreadsValue(({ threads }) => threads.find((one) => one.id === id) ?? null);
  const all = useAnswer('station.messages', () => messagesFor(id), [id, thread, messagesFor], NONE);
  return { route, messages: to === undefined ? all : all.filter(({ peer }) => peer === callsign) };
}

const MESSAGES_READ = 100;

/** What a station wrote to others, and they to it, as far as it was heard here. */
export function useHeardMessages(callsign: string, heardAt: number | null): readonly HeardMessage[] {
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const own = useEngineValue(({ identity }) => formatCallsign(identity));
  async function ask(): Promise<readonly HeardMessage[]> {
    const query = { type: 'message', limit: MESSAGES_READ } as const;
    const [from, to] = await Promise.all([
      listPackets({ ...query, source: callsign }),
      listPackets({ ...query, addresseeField: addresseeField(callsign) }),
    ]);
    return heardMessages([...from, ...to], callsign, own);
  }
  return useAnswer('station.heardMessages', ask, [callsign, own, heardAt, listPackets], NONE);
}
