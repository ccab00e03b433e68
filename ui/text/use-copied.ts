import { useT } from '../../foundation/locale/i18n-provider';
import { usePassingState } from '../passing-state';
import { useAnnounce } from '../screen-hooks';
import { copyText } from './clipboard';

/**
 * Copies texts, and tells for a while which was copied last: by its mark where the same text stands in two places.
 * Copying it again meanwhile doesn't prolong that.
 */
export function useCopied(forMs: number): readonly [string | null, (text: string, mark?: string) => void] {
  const t = useT();
  const [copied, setCopied] = usePassingState<string>(forMs);
  useAnnounce(copied === null ? null : t('common.copied'));
  return [copied, (text, mark = text) => void copyText(text).then((done) => setCopied(done ? mark : null))];
}
