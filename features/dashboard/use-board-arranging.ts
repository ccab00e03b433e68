import { useEffect, useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { trackDashboardTile } from '../../foundation/reports/analytics';
import { uptime } from '../../foundation/time/uptime';
import { screenReader } from '../../native/screen-reader';
import { BoardArranging } from './board-arranging';
import { type DashboardTile, dashboardTiles } from './placement';
import { isShownTile } from './shown-tiles';

/** The board that the operator arranges, and that is stored with the station. */
export function useBoardArranging(stored: readonly DashboardTile[]): BoardArranging {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const [arranging] = useState(
    () =>
      new BoardArranging(stored, {
        now: uptime,
        track: trackDashboardTile,
        announce: screenReader.announce,
        save: (board) =>
          updateConfig(({ dashboard }) => ({
            // Tiles that this build doesn't show are kept for those that do.
            dashboard: [...board, ...dashboardTiles(dashboard).filter(({ id }) => !isShownTile(id))],
          })),
      }),
  );
  useEffect(() => arranging.follow(stored), [arranging, stored]);
  return arranging;
}
