import { useMemo } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { MAX_SAVED_PACKETS, newSavedPacketId, type SavedPacket } from './saved-packet';

export type SavedPacketPatch = Partial<Omit<SavedPacket, 'id'>>;

interface SavedPackets {
  /** Does nothing to a packet that has been deleted meanwhile. */
  readonly change: (id: string, patch: SavedPacketPatch) => Promise<void>;
  /** Answers the new packet's id, or null when the list is full. */
  readonly add: (packet: Omit<SavedPacket, 'id'>) => Promise<string | null>;
  readonly remove: (id: string) => Promise<void>;
}

/** The one way in which screens change the list, so that edits from several windows all land. */
export function useSavedPackets(): SavedPackets {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return useMemo(
    () => ({
      change: (id, patch) =>
        updateConfig(({ savedPackets }) =>
          savedPackets.some((packet) => packet.id === id)
            ? { savedPackets: savedPackets.map((packet) => (packet.id === id ? { ...packet, ...patch } : packet)) }
            : null,
        ),
      async add(packet) {
        let id: string | null = null;
        await updateConfig(({ savedPackets }) => {
          const isFull = savedPackets.length >= MAX_SAVED_PACKETS;
          id = isFull ? null : newSavedPacketId(savedPackets);
          return id === null ? null : { savedPackets: [...savedPackets, { ...packet, id }] };
        });
        return id;
      },
      remove: (id) =>
        updateConfig(({ savedPackets }) => ({ savedPackets: savedPackets.filter((packet) => packet.id !== id) })),
    }),
    [updateConfig],
  );
}
