import { useEffect, useState } from 'react';
import { useEngineValue, usePackets } from '../../engine/use-engine';
import { useSnapshot } from '../../seam/use-snapshot';
import { PacketWindow, type WindowContent } from './packet-window';

/** The packets of the view filter's time, read again whenever the station has heard something while `shown`. */
export function usePacketWindow(shown: boolean, everyCopy: boolean): WindowContent {
  const ready = useEngineValue((engine) => engine.ready);
  const maxAgeMin = useEngineValue(({ viewFilter }) => viewFilter.maxAgeMin);
  const imports = useEngineValue((engine) => engine.capturesImported);
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const listReceptionGaps = useEngineValue((engine) => engine.listReceptionGaps);
  const copiesFor = useEngineValue((engine) => engine.copiesFor);
  const heard = usePackets();
  const [window] = useState(() => new PacketWindow({ listPackets, listReceptionGaps, copiesFor }));
  useEffect(() => {
    window.start();
    return () => window.stop();
  }, [window]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again whenever the station has heard something
  useEffect(() => {
    if (shown && ready) window.request({ maxAgeMin, imports, everyCopy });
  }, [window, shown, ready, maxAgeMin, imports, everyCopy, heard]);
  return useSnapshot(window.content);
}
