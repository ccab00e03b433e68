/*
 * Mixes file activity into the conversations, so that a file counts in the list much as a message
 * does. Activity is grouped by peer, stripped of what was put away with the help of the archived
 * threads, and then merged into the list. With the 'files' flag off the threads pass through
 * untouched.
 */
import { useEffect, useState } from 'react';
import { useEngineValue, useThreadsValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useFeatureFlag } from '../../../foundation/remote/feature-flags';
import { useSnapshotPart } from '../../../seam/use-snapshot';
import type { Thread } from '../../../storage';
import {
  type FileActivity,
  fileActivityByPeer,
  type ThreadsWithFiles,
  withFileActivity,
  withoutPutAway,
} from './file-activity';

/** The conversations, with what happened with files by radio among what was written. */
export function useThreadsWithFiles(threads: readonly Thread[], now: number): ThreadsWithFiles {
  const t = useT();
  const filesOn = useFeatureFlag('files');
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  // A file on its way tells of itself with every piece, and few of those show here.
  const noted = useSnapshotPart(useStation().radioFiles.shown, (files) => fileActivityByPeer(files, groupSsids, now));
  const archived = useArchivedThreads(filesOn);
  // Comes after the hooks, which React needs called in the same order on every render, even when
  // the flag changes.
  if (!filesOn) return { threads, fileOnly: new Set() };

  const previewOf = ({ what, name }: FileActivity) => t(`files.preview.${what}`, { name });
  return withFileActivity(threads, withoutPutAway(noted, archived, groupSsids), groupSsids, previewOf);
}

/**
 * Reads the archived threads only while they are wanted and there are some, and again when their
 * count changes.
 */
function useArchivedThreads(wanted: boolean): readonly Thread[] {
  const archivedThreads = useEngineValue((engine) => engine.archivedThreads);
  const count = useThreadsValue((view) => view.archivedCount);
  const [archived, setArchived] = useState<readonly Thread[]>([]);
  useEffect(() => {
    if (!wanted || count === 0) return;
    // Keeps an answer that arrives after unmounting or after a newer read from being stored.
    let current = true;
    detached(
      'messages.archivedFiles',
      archivedThreads().then((threads) => current && setArchived(threads)),
    );
    return () => {
      current = false;
    };
  }, [wanted, count, archivedThreads]);
  // The effect doesn't clear the state when the count falls to zero, so the threads read before
  // are held back here.
  return count === 0 ? [] : archived;
}
