import { useState } from 'react';
import type { AccessibilityActionEvent } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { hapticHold } from '../../../ui';

export interface HeldMenu {
  /** False until it is first asked for: a conversation has hundreds of menus and opens few. */
  readonly wanted: boolean;
  readonly visible: boolean;
  readonly close: () => void;
  /** For the `Touchable` that is held, right-clicked, or asked by a screen reader. */
  readonly touch: {
    readonly onLongPress: () => void;
    readonly accessibilityActions: { readonly name: string; readonly label: string }[];
    readonly onAccessibilityAction: (event: AccessibilityActionEvent) => void;
  };
}

/** The menu of a message. `retry` is offered to screen readers beside it. */
export function useHeldMenu(retry: (() => void) | null = null): HeldMenu {
  const t = useT();
  const [menu, setMenu] = useState<'unasked' | 'open' | 'closed'>('unasked');
  return {
    wanted: menu !== 'unasked',
    visible: menu === 'open',
    close: () => setMenu('closed'),
    touch: {
      onLongPress: () => {
        hapticHold();
        setMenu('open');
      },
      accessibilityActions: [
        { name: 'longpress', label: t('a11y.moreOptions') },
        ...(retry ? [{ name: 'retry', label: t('common.retry') }] : []),
      ],
      onAccessibilityAction: ({ nativeEvent }) => {
        if (nativeEvent.actionName === 'retry') retry?.();
        else setMenu('open');
      },
    },
  };
}
