/*
 * Keeps the back-end's older posts of a room, refreshed on a timer and extended backwards on
 * request or by itself after opening. Refreshing and loading older posts both replace the same
 * history.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { useScreenFocused } from '../../../ui';
import { useForegroundPoll } from '../use-foreground-poll';
import { heldRoomHistory, olderRoomHistory, refreshRoomHistory } from './room-client';
import { type RoomHistory, wantsOlderOnOpen } from './room-history';

/**
 * Five minutes.
 */
const ROOM_REFRESH_MS = 300_000;

export interface EarlierPosts {
  readonly history: RoomHistory | null;
  readonly state: 'idle' | 'loading' | 'failed';
  readonly loadOlder: () => void;
}

/**
 * The posts that the back-end has of a room. They are read once the room's own messages are known, since these tell when
 * the station came.
 */
export function useRoomHistory(
  group: string,
  room: { readonly isRead: boolean; readonly checkedInAt: number | null },
): EarlierPosts {
  const auth = useEngineValue((engine) => engine.installAuth);
  const ready = useEngineValue((engine) => engine.ready);
  const inSight = useScreenFocused() && ready && room.isRead && HAS_BACK_END;
  // Starts with what is already held for the group, so a room opened again needn't begin empty.
  const [history, setHistory] = useState(() => heldRoomHistory(group));
  const [state, setState] = useState<EarlierPosts['state']>('idle');
  const loadedByItself = useRef(0);
  const checkedInAt = useRef(room.checkedInAt);
  // Kept in a ref so that a new check-in time doesn't change refresh, which would start the poll
  // anew.
  checkedInAt.current = room.checkedInAt;

  const refresh = useCallback(() => {
    const asked = refreshRoomHistory(auth, group, checkedInAt.current);
    detached(
      'net.history',
      asked.then((read) => read && setHistory(read)),
    );
  }, [auth, group]);
  useForegroundPoll(refresh, () => ROOM_REFRESH_MS, inSight);

  const loadOlder = useCallback(() => {
    setState('loading');
    const keep = (read: RoomHistory | null) => {
      if (read) setHistory(read);
      // A null answer keeps the posts that show and marks the attempt as failed.
      setState(read ? 'idle' : 'failed');
    };
    detached('net.olderPosts', olderRoomHistory(auth, group).then(keep));
  }, [auth, group]);

  // Loading makes this false and idle may make it true again, which starts the next round. A
  // failure ends the automatic loading.
  const wantsOlder =
    inSight &&
    state === 'idle' &&
    history !== null &&
    wantsOlderOnOpen(history, room.checkedInAt, loadedByItself.current);
  useEffect(() => {
    if (!wantsOlder) return;
    loadedByItself.current++;
    loadOlder();
  }, [wantsOlder, loadOlder]);

  // A request by hand may also follow a failure, but not run beside another one.
  return { history, state, loadOlder: () => state !== 'loading' && history?.more && loadOlder() };
}
