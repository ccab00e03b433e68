import { useEffect, useState } from 'react';
import { utf8Encode } from '../../../core';
import type { AppEngine } from '../../../engine/app-engine';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import type { AprsObject, StoredPacket } from '../../../storage';

const OBJECT_NAME_LENGTH = 9;

/**
 * The packets that report an object, the newest first. They are its owner's, and name it as an object or an item: the
 * name of an object is filled up with blanks. Some senders write other letters than ASCII as UTF-8, some as they are.
 */
export async function objectPackets(
  listPackets: AppEngine['listPackets'],
  { name, owner }: Pick<AprsObject, 'name' | 'owner'>,
  limit: number,
): Promise<readonly StoredPacket[]> {
  for (const written of new Set([utf8Encode(name), name])) {
    for (const rawContains of [`;${written.padEnd(OBJECT_NAME_LENGTH)}`, `)${written}`]) {
      const packets = await listPackets({ source: owner, rawContains, limit });
      if (packets.length > 0) return packets;
    }
  }
  return [];
}

/** The path of an object's newest report: undefined until it is known, null when no report is kept any more. */
export function useObjectPath(object: AprsObject | null): string | null | undefined {
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const [path, setPath] = useState<string | null>();
  const { name = '', owner = '', lastHeardAt = 0 } = object ?? {};
  // biome-ignore lint/correctness/useExhaustiveDependencies: a newer report may have come another way
  useEffect(() => {
    if (name === '' || owner === '') return;
    let isWanted = true;
    async function look() {
      const [newest] = await objectPackets(listPackets, { name, owner }, 1);
      if (isWanted) setPath(newest?.path ?? null);
    }
    detached('map.objectPath', look());
    return () => {
      isWanted = false;
    };
  }, [listPackets, name, owner, lastHeardAt]);
  return path;
}
