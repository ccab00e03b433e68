import { findGroup, type MessageGroup } from '../../../config/message-settings';
import { useEngineValue } from '../../../engine/use-engine';
import { useFeatureFlag } from '../../../foundation/remote/feature-flags';
import type { Conversation } from './conversation';

export interface GroupState {
  readonly name: string;
  /** Null for a group that isn't in the operator's list. */
  readonly group: MessageGroup | null;
  /** Whether the station listens for it. */
  readonly receives: boolean;
  /** False while groups are switched off for everybody. */
  readonly available: boolean;
}

/** The group of a conversation; null for one that is held with somebody else. */
export function useGroupState({ kind, peer }: Conversation): GroupState | null {
  const available = useFeatureFlag('group-messages');
  const group = useEngineValue(({ config }) => (kind === 'group' && findGroup(config.messageGroups, peer)) || null);
  if (kind !== 'group') return null;
  return { name: peer, group, available, receives: available && group?.enabled === true };
}
