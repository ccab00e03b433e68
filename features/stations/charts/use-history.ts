import { useEffect, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { noteApp } from '../../../foundation/logs/app-log';
import { HOUR_MS } from '../../../foundation/time/durations';
import { timeOfDay } from '../../../foundation/time/timing';
import type { ReceptionGap, StoredPacket, TelemetryDefinitionSet } from '../../../storage';
import { useHeardStation } from '../page/use-station';

const REFRESH_MS = 60_000;
const MOST_PACKETS = 3000;

export const HISTORY_RANGES = [
  { label: '6H', hours: 6 },
  { label: '24H', hours: 24 },
  { label: '3D', hours: 72 },
  { label: '7D', hours: 168 },
] as const;

type HistoryHours = (typeof HISTORY_RANGES)[number]['hours'];

/** Choosing the same hours once more is another choice, and reads them again. */
interface Choice {
  readonly hours: HistoryHours;
}

/** What the packet log holds of a station, up to the time when it was read. */
export interface HistoryRead<Sample> {
  /** The oldest first. */
  readonly samples: readonly Sample[];
  readonly definitions: TelemetryDefinitionSet | null;
  readonly gaps: readonly ReceptionGap[];
  /** The stretch of time that the charts show. */
  readonly from: number;
  readonly to: number;
  /** The log has nothing of the first part of what was asked for. */
  readonly isStretched: boolean;
  readonly choice: Choice;
}

export interface History<Sample> {
  readonly hours: HistoryHours;
  readonly choose: (hours: HistoryHours) => void;
  /** Null before the first one. */
  readonly read: HistoryRead<Sample> | null;
  /** What was chosen hasn't been read yet. */
  readonly isLoading: boolean;
}

/** Reads the samples of a station anew with each of its packets, and every minute. */
export function useHistory<Sample extends { readonly at: number }>(
  callsign: string,
  samplesOf: (packets: readonly StoredPacket[]) => readonly Sample[],
  withDefinitions = false,
): History<Sample> {
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const listReceptionGaps = useEngineValue((engine) => engine.listReceptionGaps);
  const telemetryChannels = useEngineValue((engine) => engine.telemetryChannels);
  const heardAt = useHeardStation(callsign)?.lastHeardAt;
  const [choice, setChoice] = useState<Choice>({ hours: 24 });
  const [read, setRead] = useState<HistoryRead<Sample> | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new packet of the station is a reason to read again
  useEffect(() => {
    if (callsign === '') return;
    let isWanted = true;
    let isReading = false;

    async function readLog() {
      const to = timeOfDay();
      const since = to - choice.hours * HOUR_MS;
      const packets = await listPackets({ source: callsign, since, limit: MOST_PACKETS });
      const definitions = withDefinitions ? await telemetryChannels(callsign) : null;
      const gaps = await listReceptionGaps({ since, until: to });
      if (!isWanted) return;
      const samples = samplesOf(packets);
      const from = Math.max(since, samples[0]?.at ?? since);
      setRead({ samples, definitions, gaps, from, to, isStretched: from > since, choice });
    }

    async function refresh() {
      if (isReading) return;
      isReading = true;
      try {
        await readLog();
      } catch (error) {
        // What is shown stays, and the next minute tries again.
        noteApp('app', `history of ${callsign} not read: ${error instanceof Error ? error.message : error}`);
      } finally {
        isReading = false;
      }
    }

    void refresh();
    const timer = setInterval(refresh, REFRESH_MS);
    return () => {
      isWanted = false;
      clearInterval(timer);
    };
  }, [callsign, choice, heardAt, withDefinitions, samplesOf, listPackets, listReceptionGaps, telemetryChannels]);

  const choose = (hours: HistoryHours) => setChoice({ hours });
  return { hours: choice.hours, choose, read, isLoading: read?.choice !== choice };
}
