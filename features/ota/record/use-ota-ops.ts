import { useMemo } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import type { Message } from '../../../storage';
import { useThreadMessages } from '../../threads/thread-messages';
import { deriveOtaHistory, type OtaHistoryOp } from '../bot/history';
import { useOtaManifest } from '../bot/use-ota-bot';

export interface OtaOpsData {
  /** Every op that the conversation with the bot tells of, the newest first. */
  readonly ops: readonly OtaHistoryOp[];
  /** Also of ops that are gone by now. */
  readonly archivedKeys: readonly string[];
  readonly current: readonly OtaHistoryOp[];
  readonly hostedCount: number;
  readonly chasedCount: number;
  readonly archivedCount: number;
}

export function useOtaOps(): OtaOpsData {
  const messages = useOtaMessages();
  const ownCall = useEngineValue(({ identity }) => identity.call);
  const archivedKeys = useEngineValue(({ config }) => config.archivedOtaOps);
  const ops = useMemo(() => deriveOtaHistory(messages, { ownCall }), [messages, ownCall]);
  const current = ops.filter(({ key }) => !archivedKeys.includes(key));
  const hostedCount = current.filter(({ role }) => role === 'hosted').length;
  return {
    ops,
    archivedKeys,
    current,
    hostedCount,
    chasedCount: current.length - hostedCount,
    archivedCount: ops.length - current.length,
  };
}

/** The conversation with the programme's bot, oldest first. */
export function useOtaMessages(): readonly Message[] {
  const manifest = useOtaManifest();
  return useThreadMessages(manifest && `service:${manifest.callsign}`);
}
