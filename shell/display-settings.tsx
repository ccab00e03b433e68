/*
 * Carries settings from the engine's config over to the device: whether the screen stays on, how
 * it turns, and haptics. Each component reads one of them and applies it in an effect, so a change
 * takes hold while the app runs.
 */
import { usePathname } from 'expo-router';
import { useEffect } from 'react';
import { useEngineValue } from '../engine/use-engine';
import { detached } from '../foundation/detached';
import { appFront } from '../native/app-front';
import { setHapticsEnabled } from '../ui/haptics';
import { acquireScreenLock, releaseScreenLock } from '../ui/hold-screen-on';
import { applyScreenRotation, screenRotationAvailable } from '../ui/screen-rotation';

// Settings that hold for the whole window. Each of these is mounted once and draws nothing.

export function KeepScreenOn(): null {
  const keepScreenOn = useEngineValue(({ config }) => config.keepScreenOn);
  const path = usePathname();
  const hold = keepScreenOn === 'always' || (keepScreenOn === 'map' && path === '/map');
  useEffect(() => {
    if (!hold) return;
    const attempt = acquireScreenLock();
    detached('keepScreenOn.activate', attempt);
    return () => {
      const letGo = () => detached('keepScreenOn.deactivate', releaseScreenLock());
      // Releases only after the lock was really acquired, so the release can't overtake a request
      // still under way, and a failed request is followed by none. The empty handler keeps that
      // failure from surfacing a second time as an unhandled rejection.
      attempt.then(letGo, () => {});
    };
  }, [hold]);
  return null;
}

export function ScreenRotation(): null {
  const screenRotation = useEngineValue(({ config }) => config.screenRotation);
  useEffect(() => {
    if (!screenRotationAvailable()) return;
    const apply = () => detached('screenRotation.apply', applyScreenRotation(screenRotation));
    apply();
    // Another app may have turned the screen meanwhile.
    return appFront.watch((inFront) => inFront && apply());
  }, [screenRotation]);
  return null;
}

export function HapticsSetting(): null {
  // A config without this value counts as on.
  const on = useEngineValue(({ config }) => config.haptics !== false);
  useEffect(() => setHapticsEnabled(on), [on]);
  return null;
}
