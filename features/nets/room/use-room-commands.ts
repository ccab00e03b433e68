/*
 * Turns the room's buttons and composer into messages to the group server. The commands share one
 * runner, whose busy state is reported as sending, and failures end up in the detached call under
 * a name of their own.
 */
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { timeOfDay } from '../../../foundation/time/timing';
import { recentNetParticipants } from '../../../messaging/buddies';
import { GROUP_SERVER } from '../../../messaging/groups/group-names';
import { useOneAction } from '../../../ui';
import type { HeardOperator } from './room-facts';

/** What a room sends to the group server, one thing at a time. */
export interface RoomCommands {
  readonly sending: boolean;
  /** Gives the text back when the station hasn't taken it. */
  readonly post: (text: string, giveBack: () => void) => void;
  readonly renew: () => void;
  readonly leave: () => void;
  /** Asks how many are subscribed. */
  readonly count: () => void;
  readonly describe: (command: string) => void;
}

export function useRoomCommands(group: string, heard: readonly HeardOperator[], readPosts: () => void): RoomCommands {
  const send = useEngineValue((engine) => engine.send);
  const watchStations = useEngineValue((engine) => engine.watchStations);
  const unwatchNetGroup = useEngineValue((engine) => engine.unwatchNetGroup);
  const callsign = useEngineValue(({ config }) => config.callsign);
  const { busy, run } = useOneAction<'sending'>();
  const start = (place: string, work: () => Promise<void>) => detached(`net.${place}`, run('sending', work));
  // The short form for commands that are a single message with nothing to do before or after.
  const command = (place: string, text: string, requestAck: boolean) =>
    start(place, () => send(GROUP_SERVER, text, { requestAck }));

  return {
    sending: busy !== null,
    post: (text, giveBack) =>
      start('post', async () => {
        // For group "NET1" and text "hello" this sends "CQ NET1 hello". On a failure the composer
        // gets its text back, and the error is thrown on so that the steps below don't run.
        await send(GROUP_SERVER, `CQ ${group} ${text}`).catch((error: unknown) => {
          giveBack();
          throw error;
        });
        // Answers come from these, also outside the room.
        await watchStations(recentNetParticipants(heard, callsign, timeOfDay()), 'net', group);
        readPosts();
      }),
    renew: () => command('renew', `K ${group}`, true),
    leave: () =>
      start('leave', async () => {
        // Watching ends first. If that fails, the message to leave isn't sent.
        await unwatchNetGroup(group);
        await send(GROUP_SERVER, `U ${group}`, { requestAck: false });
      }),
    count: () => command('count', 'L', false),
    describe: (text) => command('describe', text, true),
  };
}
