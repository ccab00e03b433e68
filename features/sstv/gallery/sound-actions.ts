import type { useT } from '../../../foundation/locale/i18n-provider';
import { canSaveSstvSound } from '../../../links/sound/sstv';
import type { SheetAction } from '../../../ui';
import { SSTV_DEFAULT_ALBUM } from '../sstv-modes';
import { canShare, WAV } from './share-file';

/** What can be done with the sound of a picture, whether it was received or is to be sent. */
export function soundActions(
  t: ReturnType<typeof useT>,
  isComputer: boolean,
  { save, share }: { readonly save: () => void; readonly share: () => void },
): readonly SheetAction[] {
  const folder = SSTV_DEFAULT_ALBUM;
  const saving = {
    label: t(isComputer ? 'sstv.recording.saveAction.computer' : 'sstv.recording.saveAction'),
    detail: t(isComputer ? 'sstv.recording.saveDetail.computer' : 'sstv.recording.saveDetail', { folder }),
    onPress: save,
  };
  return [
    ...(canSaveSstvSound() ? [saving] : []),
    ...(canShare(WAV) ? [{ label: t('common.share'), onPress: share }] : []),
  ];
}
