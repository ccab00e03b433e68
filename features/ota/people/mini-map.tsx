import { useMemo } from 'react';
import { Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { Touchable, useTheme } from '../../../ui';
import { FittedMap } from '../../map-drawing/fitted-map';
import { useMiniMapStyles } from '../../map-drawing/small-map';
import { type OtaMiniMapCounts, OtaMiniMapLegend } from './mini-map-legend';
import { otaFeatures, otaFitKey, otaLayers } from './people-overlay';
import type { OtaPlacedPerson } from './placed-people';

interface OtaMiniMapProps {
  readonly points: readonly OtaPlacedPerson[];
  /** Opens the large map with the same people. */
  readonly onOpen: () => void;
  /** Told while a finger moves the map, so that the page around it stays. */
  readonly onTouchActive?: (active: boolean) => void;
  /** Where the legend has better figures than the number of points. */
  readonly counts?: OtaMiniMapCounts;
  readonly height?: number;
}

const SOURCE = 'ota-mini';
const CLOSEST_ZOOM = 8;

/** The host of an op and everybody who called. */
export function OtaMiniMap({ points, onOpen, onTouchActive, counts, height = 190 }: OtaMiniMapProps) {
  const styles = useMiniMapStyles();
  const { colors, stateColors } = useTheme();
  const t = useT();
  const data = useMemo(() => otaFeatures(points), [points]);
  const layers = useMemo(
    () =>
      otaLayers(SOURCE, {
        host: colors.brand500,
        worked: stateColors.delivered,
        chasing: stateColors.sent,
        text: colors.text,
        halo: colors.mapHalo,
      }),
    [colors, stateColors],
  );
  // The name of a large town would cover who is there.
  const overlays = useMemo(() => [{ id: SOURCE, data, layers, onTop: true }], [data, layers]);
  return (
    <FittedMap
      places={points}
      // Somebody who moves doesn't move the map; somebody who joins, or whose place gets known better, does.
      fitKey={otaFitKey(points)}
      maxZoom={CLOSEST_ZOOM}
      overlays={overlays}
      label={t('ota.map.open')}
      name="otaMiniMap"
      height={height}
      onTouchActive={onTouchActive}
      style={{ marginHorizontal: 0, marginBottom: 0 }}
      fallback={
        <Touchable role="button" scaleTo={1} onPress={onOpen} style={styles.empty}>
          <Text style={styles.emptyText}>
            {t(points.length === 0 ? 'ota.map.nobodyPlaced' : 'ota.map.unavailable')}
          </Text>
        </Touchable>
      }
      legend={<OtaMiniMapLegend points={points} onOpen={onOpen} counts={counts} />}
    />
  );
}
