/*
 * Lays the map's buttons out in columns at its foot and opens the layer panel next to them. The
 * buttons are gathered first, since their number and the height left free decide how they are
 * split into columns. Whether the panel is open is kept by the caller; it is only read and
 * reported here.
 */
import type { ReactElement } from 'react';
import { View } from 'react-native';
import { useT } from '../../foundation/i18n-provider';
import { useScreenReader } from '../../ui';
import { BeaconControl } from './beacon-control';
import { ControlButton } from './control-button';
import { CONTROL_GAP, CONTROLS_TOP, controlColumns } from './control-columns';
import { LayerPanel } from './layer-panel';
import { useMapArea } from './map-area';
import type { MapControlsProps } from './map-canvas';

/** A turn of the map that nobody sees needs no way back. */
const NORTH_DEGREES = 0.5;

/** The buttons at the foot of the map, and the panel that one of them opens. */
export function MapControls(props: MapControlsProps) {
  const { map, size, panelOpen, onPanelOpenChange } = props;
  const { covered } = useMapArea();
  // Null until the canvas has been measured. What is covered at the bottom doesn't count as
  // height, and is added to the bottom offset further down instead.
  const height = size && size.height - covered.bottom;
  const controls = useControls(props);
  const { sizes, right, width, ...columns } = controlColumns(controls.length, height);
  const bottom = columns.bottom + covered.bottom;
  const panelHeight =
    sizes.length > 1 && height !== null ? height - columns.bottom - CONTROLS_TOP : tallPanel(height ?? 640);
  return (
    <>
      {panelOpen && (
        <LayerPanel
          map={map}
          maxHeight={panelHeight}
          style={{ right: right + width + CONTROL_GAP + covered.right, bottom }}
          onClose={() => onPanelOpenChange(false)}
        />
      )}
      <View pointerEvents="box-none" style={[styles.columns, { right, bottom }]}>
        {sizes.map((count, column) => {
          // The index of this column's first control. With sizes of 2 and 5 the second column
          // starts at 2 and takes the controls 2 to 6.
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

/**
 * Leaves 140 of the height free, but doesn't go below 220: a height of 800 gives 660, one of 300
 * gives 220. For a map not yet measured the caller assumes 640, which gives 500.
 */
function tallPanel(height: number): number {
  return Math.max(220, height - 140);
}

/** From top to bottom. */
function useControls(props: MapControlsProps): readonly ReactElement[] {
  const { map, view, panelOpen, onPanelOpenChange, onZoomIn, onZoomOut, onNorthUp } = props;
  const { onBeaconNow, beaconHeld, onLongPressMap, showUserLocation, following = false, onFollowingChange } = map;
  const t = useT();
  // With a screen reader, a button that pins the centre of the view stands in for the long press
  // on the map.
  const reader = useScreenReader();
  const controls: (ReactElement | false | null | undefined)[] = [
    onBeaconNow && <BeaconControl key="beacon" send={onBeaconNow} held={beaconHeld ?? null} />,
    <ControlButton
      key="layers"
      label="≡"
      name={t('map.a11y.layers')}
      toggled={panelOpen}
      accent={panelOpen}
      onPress={() => onPanelOpenChange(!panelOpen)}
    />,
    <ControlButton key="in" label="+" name={t('ota.map.zoomIn')} onPress={onZoomIn} />,
    <ControlButton key="out" label="−" name={t('ota.map.zoomOut')} onPress={onZoomOut} />,
    reader && onLongPressMap && (
      <ControlButton key="pin" label="⌖" name={t('map.a11y.pinCentre')} onPress={() => onLongPressMap(view.center)} />
    ),
    showUserLocation && (
      <ControlButton
        key="follow"
        label="◎"
        name={t('map.a11y.follow')}
        toggled={following}
        accent={following}
        onPress={() => onFollowingChange?.(!following)}
      />
    ),
    Math.abs(view.bearing) > NORTH_DEGREES && (
      <ControlButton key="north" label="N" name={t('map.a11y.north')} accent onPress={onNorthUp} />
    ),
  ];
  // Controls that don't apply must be gone before they are counted, or the columns would keep room
  // for them and a column's key could be missing.
  return controls.filter((control) => !!control);
}

const styles = {
  columns: { position: 'absolute', flexDirection: 'row', alignItems: 'flex-end', gap: CONTROL_GAP },
  column: { gap: CONTROL_GAP },
} as const;
