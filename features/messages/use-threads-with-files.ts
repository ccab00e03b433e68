/*
 * Merges radio file activity into the list of conversations while the files feature is on.
 * Activity is gathered per peer, then dropped where the conversation was archived at or after it,
 * and what is left is laid over the open conversations. The archived ones are read from the engine
 * separately, since they serve only for that comparison.
 */
import { useEffect, useState } from 'react';
import { useEngineValue, useThreadsValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useFeatureFlag } from '../../foundation/feature-flags';
import { useT } from '../../foundation/i18n-provider';
import type { Thread } from '../../storage';
import { useRadioFiles } from '../radio-files/use-radio-files';
import { type FileActivity, fileActivityByPeer, type ThreadsWithFiles, withFileActivity } from './file-activity';
import { filedUnder } from './thread-files';

/** The conversations, with what happened with files by radio among what was written. */
export function useThreadsWithFiles(now: number): ThreadsWithFiles {
  const t = useT();
  const filesOn = useFeatureFlag('files');
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  const threads = useThreadsValue((view) => view.threads);
  const files = useRadioFiles();
  const archived = useArchivedThreads(filesOn);
  // Stands below all hooks, so that switching the flag doesn't change their order between renders.
  if (!filesOn) return { threads, fileOnly: new Set() };

  const activities = new Map(fileActivityByPeer(files, groupSsids, now));
  for (const { kind, peer, archivedAt } of archived) {
    const key = kind === 'direct' ? filedUnder(peer, groupSsids) : '';
    // An old file doesn't bring back what was put away.
    if ((activities.get(key)?.at ?? now) <= (archivedAt ?? 0)) activities.delete(key);
  }
  const previewOf = ({ what, name }: FileActivity) => t(`files.preview.${what}`, { name });
  return withFileActivity(threads, activities, groupSsids, previewOf);
}

function useArchivedThreads(wanted: boolean): readonly Thread[] {
  const archivedThreads = useEngineValue((engine) => engine.archivedThreads);
  // The count is a dependency of the effect below, so archiving or restoring a conversation reads
  // the list again.
  const count = useThreadsValue((view) => view.archivedCount);
  const [archived, setArchived] = useState<readonly Thread[]>([]);
  useEffect(() => {
    if (!wanted || count === 0) return;
    let current = true;
    detached(
      'messages.archivedFiles',
      archivedThreads().then((threads) => current && setArchived(threads)),
    );
    return () => {
      current = false;
    };
  }, [wanted, count, archivedThreads]);
  // The state keeps its last list when the count falls to 0, so the empty list has to be returned
  // here.
  return count === 0 ? [] : archived;
}
