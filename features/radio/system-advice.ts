import { useEffect, useEffectEvent, useRef } from 'react';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  openAppSettings,
  openBluetoothSettings,
  openLocationSettings,
  systemSettingsOpen,
  useAppActive,
} from '../../ui';
import type { AdviceProps } from './device-parts';

const OPEN = { app: openAppSettings, bluetooth: openBluetoothSettings, location: openLocationSettings } as const;

/** A page of the system's settings. */
export type SystemPage = keyof typeof OPEN;

/**
 * Makes advice whose button leads to the page of the system's settings that helps, on devices that can be sent there.
 * Calls once when the user has come back.
 */
export function useSystemAdvice(
  place: string,
  onReturn: () => void = () => {},
): (text: string, page?: SystemPage) => AdviceProps {
  const t = useT();
  const isAway = useRef(false);
  const active = useAppActive();
  const comeBack = useEffectEvent(onReturn);
  useEffect(() => {
    if (!active || !isAway.current) return;
    isAway.current = false;
    comeBack();
  }, [active]);

  function leaveFor(page: SystemPage) {
    isAway.current = true;
    detached(place, OPEN[page]());
  }

  return (text, page) => ({
    text,
    button: page && systemSettingsOpen ? { label: t('common.openSettings'), onPress: () => leaveFor(page) } : null,
  });
}
