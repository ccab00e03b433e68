import { router } from 'expo-router';
import { useT } from '../foundation/i18n-provider';
import { IconBack } from './icons';
import { Touchable } from './touchable';

/** One screen back; home where there is none, as after a reload on a deep address. */
export function goBack(): void {
  if (router.canGoBack()) router.back();
  else router.replace('/');
}

export interface BackButtonProps {
  readonly onPress: () => void;
  readonly color?: string;
}

export function BackButton({ onPress, color }: BackButtonProps) {
  const t = useT();
  return (
    <Touchable role="button" aria-label={t('common.back')} hitSlop={10} scaleTo={0.9} onPress={onPress}>
      <IconBack color={color} />
    </Touchable>
  );
}
