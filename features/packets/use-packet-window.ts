import { useEffect, useState } from 'react';
import { useEngineValue, usePackets } from '../../engine/use-engine';
import { MINUTE_MS } from '../../foundation/time/durations';
import { useSnapshot } from '../../seam/use-snapshot';
import { useNow } from '../../ui';
import { PacketWindow, type WindowContent } from './packet-window';

/**
 * The packets of the view filter's time, read again while `shown`: whenever the station has heard something, and every
 * minute, since packets grow too old for the filter also where nothing is heard.
 */
export function usePacketWindow(shown: boolean, everyCopy: boolean): WindowContent {
  const ready = useEngineValue((engine) => engine.ready);
  const maxAgeMin = useEngineValue(({ viewFilter }) => viewFilter.maxAgeMin);
  const imports = useEngineValue((engine) => engine.capturesImported);
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const listReceptionGaps = useEngineValue((engine) => engine.listReceptionGaps);
  const copiesFor = useEngineValue((engine) => engine.copiesFor);
  const heard = usePackets();
  const minute = Math.floor(useNow(shown) / MINUTE_MS);
  const [window] = useState(() => new PacketWindow({ listPackets, listReceptionGaps, copiesFor }));
  useEffect(() => {
    if (!shown) return;
    window.start();
    return () => window.stop();
  }, [window, shown]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again with both
  useEffect(() => {
    if (shown && ready) window.request({ maxAgeMin, imports, everyCopy });
  }, [window, shown, ready, maxAgeMin, imports, everyCopy, heard, minute]);
  return useSnapshot(window.content);
}
