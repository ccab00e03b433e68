import { useEngine } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Thread } from '../../../storage';
import { ActionSheet } from '../../../ui';
import { threadActions } from './thread-actions';

interface ThreadMenuProps {
  readonly thread: Thread;
  readonly title: string;
  readonly visible: boolean;
  readonly onClose: () => void;
}

/** What a list offers to do with a conversation. Lists have one for all their rows, which may go while it is open. */
export function ThreadMenu({ thread, title, visible, onClose }: ThreadMenuProps) {
  const t = useT();
  return (
    <ActionSheet
      visible={visible}
      title={title}
      subtitle={thread.archivedAt === null ? undefined : t('thread.archived')}
      actions={threadActions(thread, useEngine())}
      onClose={onClose}
    />
  );
}
