import { useEffect } from 'react';
import { useEngineValue } from '../engine/use-engine';
import { setAnimations } from './motion';

/** Hands the configuration's choice to everything that moves. Mounted once, inside the engine provider. */
export function MotionSetting(): null {
  const on = useEngineValue(({ config }) => config.animations !== false);
  useEffect(() => setAnimations(on), [on]);
  return null;
}
