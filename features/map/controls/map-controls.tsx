/*
 * Lays out the buttons over the map's lower right and places the layer panel beside them.
 * `useControls` first decides which buttons exist, then their number and the free height go to
 * `controlColumns`, and its answer fixes both the columns and the panel's position and height.
 * Whether the panel is open, and whether the map follows, is held by the parent and changed
 * through callbacks. The only thing kept here is a ref to the layers button, for giving the focus
 * back.
 */
import { type ReactElement, type Ref, useRef } from 'react';
import { View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useScreenReader } from '../../../ui';
import type { CanvasSize, CanvasView } from '../../map-drawing/map-camera';
import type { LngLat } from '../../map-drawing/map-geometry';
import { useMapArea } from '../canvas/map-area';
import { BeaconControl } from './beacon-control';
import { ControlButton } from './control-button';
import { CONTROL_GAP, CONTROLS_TOP, controlColumns } from './control-columns';
import { type CoverageChoice, LAYER_PANEL_WIDTH, LayerPanel } from './layer-panel';

interface MapControlsProps extends CoverageChoice {
  readonly view: CanvasView;
  /**
   * Null until the map has been measured.
   */
  readonly size: CanvasSize | null;
  readonly panelOpen: boolean;
  readonly onPanelOpenChange: (open: boolean) => void;
  readonly onZoomIn: () => void;
  readonly onZoomOut: () => void;
  readonly onNorthUp: () => void;
  /** What a long press does. */
  readonly onPin: (at: LngLat) => void;
  /** Null while there is no position to follow. */
  readonly following: boolean | null;
  readonly onFollowingChange: (following: boolean) => void;
}

/** A turn of the map that nobody sees needs no way back. */
const NORTH_DEGREES = 0.5;

/** The buttons at the foot of the map, and the panel that one of them opens. */
export function MapControls(props: MapControlsProps) {
  const { size, panelOpen, onPanelOpenChange, coverageFocus, onCoverageFocusChange } = props;
  const { covered } = useMapArea();
  // The height left above whatever covers the map's foot, or null without a size, which gives a
  // single column.
  const height = size && size.height - covered.bottom;
  const layersButton = useRef<View>(null);
  const controls = useControls(props, layersButton);
  // Seven buttons need 7 × 50 − 8 = 342 points, plus 60 for the margins. At a height of 300 they
  // don't fit: a column then takes five, and `sizes` is [2, 5].
  const { sizes, right, width, ...columns } = controlColumns(controls.length, height);
  const bottom = columns.bottom + covered.bottom;
  // `height` is already without the covered part, so only the columns' own bottom is taken off
  // here; `bottom` would count it twice. At 300 with several columns that leaves 300 − 12 − 12 =
  // 276.
  const panelHeight =
    sizes.length > 1 && height !== null ? height - columns.bottom - CONTROLS_TOP : tallPanel(height ?? 640);
  // Two columns give 40 + 92 + 8 = 140. With the panel's 232 that is 372, too wide for a map of
  // 360, so the panel goes over the buttons instead.
  const besideControls = right + width + CONTROL_GAP + covered.right;
  const mapWidth = size?.width ?? Number.POSITIVE_INFINITY;
  /** An enlarged page may have no room there. */
  const coversControls = besideControls + LAYER_PANEL_WIDTH > mapWidth;

  /** For whoever is in the panel: the keyboard's place would go with it. */
  function leavePanel() {
    onPanelOpenChange(false);
    // The layers button is in the list under every condition, so there is a place for the focus to
    // return to.
    layersButton.current?.focus();
  }

  return (
    <>
      {panelOpen && (
        <LayerPanel
          coverageFocus={coverageFocus}
          onCoverageFocusChange={onCoverageFocusChange}
          maxHeight={panelHeight}
          style={[{ right: besideControls, bottom }, coversControls && styles.overControls]}
          onClose={leavePanel}
        />
      )}
      <View pointerEvents="box-none" style={[styles.columns, { right, bottom }]}>
        {sizes.map((count, column) => {
          // The number of buttons in the columns before this one. For [2, 5], the first column
          // takes 0 to 1 and the second 2 to 6.
          const first = sizes.slice(0, column).reduce((sum, before) => sum + before, 0);
          return (
            <View key={controls[first]?.key} pointerEvents="box-none" style={styles.column}>
              {controls.slice(first, first + count)}
            </View>
          );
        })}
      </View>
    </>
  );
}

function tallPanel(height: number): number {
  // Never under 220, even on a low map; a height of 640 gives 500.
  return Math.max(220, height - 140);
}

/** From top to bottom. */
function useControls(props: MapControlsProps, layersButton: Ref<View>): readonly ReactElement[] {
  const { view, panelOpen, onPanelOpenChange, onZoomIn, onZoomOut, onNorthUp } = props;
  const { onPin, following, onFollowingChange } = props;
  const hasCallsign = useEngineValue(({ config }) => config.callsign.trim() !== '');
  const t = useT();
  const reader = useScreenReader();
  // Order matters: the columns are cut from this list, and the first button of each lends it its
  // key. `following` is compared with null because false still needs its button.
  const controls: (ReactElement | false | null | undefined)[] = [
    hasCallsign && <BeaconControl key="beacon" />,
    <ControlButton
      key="layers"
      ref={layersButton}
      label="≡"
      name={t('map.a11y.layers')}
      toggled={panelOpen}
      accent={panelOpen}
      onPress={() => onPanelOpenChange(!panelOpen)}
    />,
    <ControlButton key="in" label="+" name={t('ota.map.zoomIn')} onPress={onZoomIn} />,
    <ControlButton key="out" label="−" name={t('ota.map.zoomOut')} onPress={onZoomOut} />,
    reader && <ControlButton key="pin" label="⌖" name={t('map.a11y.pinCentre')} onPress={() => onPin(view.center)} />,
    following !== null && (
      <ControlButton
        key="follow"
        label="◎"
        name={t('map.a11y.follow')}
        toggled={following}
        accent={following}
        onPress={() => onFollowingChange(!following)}
      />
    ),
    Math.abs(view.bearing) > NORTH_DEGREES && (
      <ControlButton key="north" label="N" name={t('map.a11y.north')} accent onPress={onNorthUp} />
    ),
  ];
  // Left-out entries must go before counting, or `controlColumns` would reserve room for buttons
  // that don't exist.
  return controls.filter((control) => !!control);
}

/**
 * `overControls` comes last in the panel's style list, so its `right` wins. It needs the `zIndex`
 * because the columns are rendered after the panel and would otherwise lie on top.
 */
const styles = {
  columns: { position: 'absolute', flexDirection: 'row', alignItems: 'flex-end', gap: CONTROL_GAP },
  column: { gap: CONTROL_GAP },
  overControls: { right: 0, maxWidth: '100%', zIndex: 1 },
} as const;
