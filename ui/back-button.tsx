import { router } from 'expo-router';
import { useT } from '../foundation/locale/i18n-provider';
import { IconBack } from './icons';
import { useListIsBeside } from './navigation/frame';
import { Touchable } from './touchable';

/** One screen back; home where there is none, as after a reload on a deep address. */
export function goBack(): void {
  if (router.canGoBack()) router.back();
  else router.dismissTo('/');
}

interface BackButtonProps {
  readonly onPress: () => void;
  readonly color?: string;
  /** It leads to another part of the same page. */
  readonly withinPage?: boolean;
}

/** Not there where the list that it would lead to stands beside the page. */
export function BackButton({ onPress, color, withinPage = false }: BackButtonProps) {
  const t = useT();
  if (useListIsBeside() && !withinPage) return null;
  return (
    <Touchable role="button" aria-label={t('common.back')} hitSlop={10} scaleTo={0.9} onPress={onPress}>
      <IconBack color={color} />
    </Touchable>
  );
}
