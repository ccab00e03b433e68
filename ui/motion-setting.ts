import { useEffect } from 'react';
import { useEngine } from '../engine/use-engine';
import { setAnimations } from './motion';

/** Hands the configuration's choice to everything that moves. Mounted once, inside the engine provider. */
export function MotionSetting(): null {
  const on = useEngine().config.animations !== false;
  useEffect(() => setAnimations(on), [on]);
  return null;
}
