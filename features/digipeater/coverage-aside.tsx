/*
 * Puts a coverage map in the room beside the page and lets the operator choose whose repeated
 * stations it shows. The choice is kept in a state file and, together with the digipeater's
 * callsign, becomes the query for the map. The map first loads a coarse overview to find where to
 * open, then has useCoverage draw the overlay for that view or for wherever the operator has moved
 * it. Another choice mounts a new map, so the overview and the settled view start afresh.
 */
import { useEffect, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue, useStationsValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import type { LatLon } from '../../foundation/great-circle';
import { useT } from '../../foundation/locale/i18n-provider';
import { loadState, saveState } from '../../foundation/state/state-file';
import { maplibre } from '../../native/map-view';
import type { MapModule } from '../../native/map-view/api';
import { useSnapshot } from '../../seam/use-snapshot';
import type { CoverageCell, CoverageQuery } from '../../storage';
import { makeStyles, Segmented, useAside, useAsideRoom, useLaidOutSize, useTheme } from '../../ui';
import {
  COVERAGE_PANEL_CHOICES,
  COVERAGE_PANEL_DEFAULT,
  type CoveragePanelChoice,
  coverageOpeningView,
  coveragePanelQuery,
  coveragePanelShown,
  parseCoveragePanelChoice,
} from '../map/overlays/coverage';
import { useCoverage } from '../map/overlays/use-coverage';
import { SmallMap } from '../map-drawing/small-map';
import { digipeaterCallsign, homeOf } from './digipeater-home';

/** Shows beside the page where the stations were that were repeated: by this digipeater, unless told otherwise. */
export function useCoverageAside(): void {
  // Without room, or where there is no map module, the key is null and no panel is put there.
  const hasRoom = useAsideRoom();
  const module = maplibre();
  useAside(hasRoom && module ? 'coverage' : null, () => module && <CoverageBeside module={module} />, { fill: true });
}

const CHOICE_FILE = 'coverage-panel.json';

function CoverageBeside({ module }: { readonly module: MapModule }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const digi = useEngineValue(({ config }) => digipeaterCallsign(config.callsign));
  const place = useSnapshot(useStation().location.place);
  // The last resort for the map's home, after the measured place and the one set as home.
  const heard = useStationsValue(({ stations }) => homeOf(digi, stations));
  const [chosen, setChosen] = useState(
    () => loadState(CHOICE_FILE, parseCoveragePanelChoice) ?? COVERAGE_PANEL_DEFAULT,
  );
  // Worked out at each render from what was picked and the callsign. The pick itself stays
  // untouched, and only choose() writes it to the file.
  const choice = coveragePanelShown(chosen, digi);
  // The empty name is never seen: without a callsign the digi option is filtered out below.
  const names: Readonly<Record<CoveragePanelChoice, string>> = {
    digi: digi ?? '',
    mine: t('map.coverageOption.mine'),
    everyone: t('map.coverageOption.everyone'),
  };

  // The file is read only when the panel mounts, so the state has to change along with it for the
  // choice to show at once.
  function choose(next: CoveragePanelChoice) {
    setChosen(next);
    saveState(CHOICE_FILE, { choice: next });
  }

  return (
    <View style={styles.panel}>
      <View style={styles.head}>
        <Text style={type.sectionLabel}>{t('map.coveragePanel')}</Text>
        <Segmented
          label={t('map.coveragePanel')}
          value={choice}
          options={COVERAGE_PANEL_CHOICES.filter((value) => value !== 'digi' || digi !== null).map((value) => ({
            value,
            label: names[value],
          }))}
          onChange={choose}
        />
        <Text style={type.caption}>{t(`map.coverageOption.${choice}.note`)}</Text>
      </View>
      <CoverageMiniMap
        key={choice}
        module={module}
        {...coveragePanelQuery(choice, digi)}
        home={place.measured ?? place.home ?? heard}
      />
    </View>
  );
}

interface CoverageMiniMapProps {
  readonly module: MapModule;
  readonly scope: NonNullable<CoverageQuery['scope']>;
  readonly digi: string | null;
  readonly home: LatLon | null;
}

/** Squares of some seven kilometres are enough to find where to look. */
const OVERVIEW = { factor: 128, limit: 4000 } as const;

/**
 * Nothing is drawn until both the laid out size and the overview are known, because the opening
 * view is computed from the two.
 */
function CoverageMiniMap({ module, scope, digi, home }: CoverageMiniMapProps) {
  const { scheme } = useTheme();
  const t = useT();
  const load = useEngineValue((engine) => engine.coverageCells);
  const [size, measure] = useLaidOutSize();
  const [overview, setOverview] = useState<Readonly<Record<'cells' | 'others', readonly CoverageCell[]>> | null>(null);
  // Only a trigger: each request to see everything raises it, which runs the effect again and
  // loads a fresh overview.
  const [fits, setFits] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever wants to see all of it means what there is by now
  useEffect(() => {
    // Cleared on cleanup, so that a slow answer to an earlier query can't replace the overview of
    // the current one.
    let isWanted = true;
    async function look() {
      const cells = await load({ scope, ...(digi !== null && { digi }), ...OVERVIEW });
      // Everyone's cells are loaded only when the query itself found none; they give the opening
      // view something to go by besides home.
      const others = cells.length > 0 ? [] : await load({ scope: 'everyone', ...OVERVIEW });
      if (isWanted) setOverview({ cells, others });
    }
    detached('digipeater.coverage', look());
    return () => {
      isWanted = false;
    };
  }, [load, scope, digi, fits]);

  // A map that moved with every new fix couldn't be looked at.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const opening = useMemo(
    () => overview && size && coverageOpeningView(overview.cells, size, home, overview.others),
    [overview, size],
  );
  // Null until the map first reports where it came to rest; from then on this, not the opening
  // view, decides which part is queried.
  const [settled, setSettled] = useState<{ readonly center: readonly [number, number]; readonly zoom: number } | null>(
    null,
  );
  const seen = settled ?? opening;
  // Memoised so that useCoverage gets the same object until the place or the size changes; a new
  // one at each render would look like a new view.
  const view = useMemo(() => seen && size && { center: seen.center, zoom: seen.zoom, ...size }, [seen, size]);
  const { overlay } = useCoverage({ load, scope, digi, view, scheme });
  // Keeps the array's identity as well, so the map sees new overlays only when the overlay has
  // changed.
  const overlays = useMemo(() => (overlay ? [overlay] : []), [overlay]);
  return (
    <View style={{ flex: 1 }} onLayout={measure}>
      {opening && (
        <SmallMap
          module={module}
          view={opening}
          overlays={overlays}
          label={t('map.layer.coverage')}
          name="coverageMap"
          tall
          onFit={() => setFits((count) => count + 1)}
          onSettle={setSettled}
        />
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  panel: { flex: 1, backgroundColor: colors.bg },
  head: { alignItems: 'flex-start', gap: 8, paddingHorizontal: 16, paddingVertical: 12 },
}));
