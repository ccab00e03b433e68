import type { MessageGroup } from '../../../config/message-settings';
import { useEngineValue } from '../../../engine/use-engine';
import { noteApp } from '../../../foundation/logs/app-log';

export type EditGroups = (groups: readonly MessageGroup[]) => readonly MessageGroup[];

/** Changes the station's list of groups, and leaves a line in the app's log. Resolves when the new list is stored. */
export function useChangeGroups(): (edit: EditGroups, note: string) => Promise<void> {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return async (edit, note) => {
    await updateConfig(({ messageGroups }) => ({ messageGroups: edit(messageGroups) }));
    noteApp('message', note);
  };
}
