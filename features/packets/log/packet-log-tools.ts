import { useCallback, useEffect, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import type { PacketLogStats } from '../../../storage';
import type { OneAction } from '../../../ui';

export type PacketLogAction = 'export' | 'clear' | 'pick' | 'replay' | 'import';

/** How an action of the page ended. */
export interface Outcome {
  readonly tone: 'ok' | 'error';
  readonly title: string;
  readonly detail?: string;
}

export interface PacketLogTools extends OneAction<PacketLogAction> {
  /** Null until the station has counted. */
  readonly stats: PacketLogStats | null;
  readonly countAgain: () => Promise<void>;
  /** Null takes the last one away. */
  readonly tell: (outcome: Outcome | null) => void;
}

export function usePacketLogStats(): Pick<PacketLogTools, 'stats' | 'countAgain'> {
  const ready = useEngineValue((engine) => engine.ready);
  const replaying = useEngineValue(({ replay }) => replay !== null);
  const packetLogStats = useEngineValue((engine) => engine.packetLogStats);
  const [stats, setStats] = useState<PacketLogStats | null>(null);
  const countAgain = useCallback(async () => setStats(await packetLogStats()), [packetLogStats]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a replay adds to the log while it runs
  useEffect(() => {
    if (ready) detached('packetLog.stats', countAgain());
  }, [ready, replaying, countAgain]);
  return { stats, countAgain };
}
