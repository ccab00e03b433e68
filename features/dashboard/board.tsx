/*
 * Lays the tiles out at absolute positions and passes what is done to them on to `BoardArranging`,
 * whose published state decides what is drawn next. The board's own width comes from layout; it
 * gives the grid, which is shared with the arranging object so that both work with the same cells.
 * During a drag the tile keeps a cell on the board, which changes as tiles are swapped, while a
 * copy floats above and follows the finger.
 */
import { useState } from 'react';
import { Animated, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { useSnapshot } from '../../seam/use-snapshot';
import { makeStyles, useSplitLayout, useTextScale } from '../../ui';
import type { BoardArranging } from './board-arranging';
import { cellOf, gridFor, layBoard } from './board-layout';
import { RemoveButton, ResizeHandle } from './corner-controls';
import { shapeOf } from './placement';
import { FloatingTile, TileCard } from './tile-card';
import type { Shown } from './tile-content';
import type { TileId } from './tile-specs';

/**
 * Small rows end up here: 100 * 0.21 = 21 is raised to 26, while a row of 210 gives 44. The row is
 * divided by the text scale first, as are the widths handed to the tiles.
 */
const LEAST_FIGURE = 26;
/** Of the height of a row: a board on a large screen is read from afar. */
const FIGURE_SHARE = 0.21;

interface BoardProps {
  readonly arranging: BoardArranging;
  readonly shown: Shown;
  readonly onSelectDay: (day: string | null) => void;
  readonly onTap: (id: TileId) => void;
}

/** The tiles on their grid, and the one that is being dragged over them. */
export function Board({ arranging, shown, onSelectDay, onTap }: BoardProps) {
  const styles = useStyles();
  const t = useT();
  const isWide = useSplitLayout();
  const { board, drag, active } = useSnapshot(arranging.state);
  // At 0 the grid has columns without width and the layout no cells. So the first render draws no
  // tiles and only serves to measure.
  const [width, setWidth] = useState(0);
  const textScale = useTextScale();
  // Moved without drawing the board again.
  const [offset] = useState(() => new Animated.ValueXY());
  const grid = gridFor(width, isWide, textScale);
  // Has to happen in each render, before any gesture: `pickUp` and `dragBy` look up cells on this
  // grid, and with an old one they would find the wrong tile after the window was resized.
  arranging.layOn(grid);
  const layout = layBoard(board, grid);
  // Undefined if the lifted tile has no cell in the layout; the floating copy is then left out.
  const dragged = drag && cellOf(layout, drag.id);
  const figureSize = Math.max(LEAST_FIGURE, Math.round((grid.rowHeight / textScale) * FIGURE_SHARE));

  return (
    <View
      pointerEvents="box-none"
      style={{ height: layout.height }}
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
    >
      {layout.cells.map(({ tile, handleSide, ...place }) => {
        // `place` keeps just left, top, width and height, and so can be used as a style.
        const { id } = tile;
        // Lifting a tile makes it active at once, but its corner controls wait until it has been
        // dropped.
        const isActive = active === id && !drag;
        return (
          <View key={id} style={[styles.cell, place, active === id && styles.above]}>
            <TileCard
              tile={tile}
              width={place.width / textScale}
              figureSize={figureSize}
              shown={shown}
              lifted={drag?.id === id}
              active={isActive}
              onSelectDay={onSelectDay}
              onPress={() => onTap(id)}
              onPickUp={(touch) => {
                // Reset before the drag is published, or the floating copy would first appear
                // where the previous drag ended.
                offset.setValue({ x: 0, y: 0 });
                arranging.pickUp(id, touch);
              }}
              onDragMove={(way) => {
                // The copy follows each movement through the animated value alone. `dragBy`
                // publishes a new board only when the order changes, so most movements cause no
                // render.
                offset.setValue(way);
                arranging.dragBy(way);
              }}
              onDrop={() => arranging.drop()}
              onMove={(by) => arranging.step(id, by)}
              onReshape={(shape) => arranging.reshape(id, shape)}
              onRemove={() => arranging.remove(id)}
            />
            {isActive && (
              <>
                <RemoveButton
                  side={handleSide}
                  label={t(`dashboard.tile.${id}`)}
                  onPress={() => arranging.remove(id)}
                />
                <ResizeHandle
                  shape={shapeOf(tile)}
                  side={handleSide}
                  onStart={() => arranging.startResizing()}
                  onResize={(shape) => arranging.resize(id, shape)}
                  onEnd={() => arranging.endResizing(id)}
                />
              </>
            )}
          </View>
        );
      })}
      {drag && dragged && (
        <Animated.View
          pointerEvents="none"
          aria-hidden
          style={[styles.cell, styles.above, drag.origin, { transform: offset.getTranslateTransform() }]}
        >
          <FloatingTile
            tile={dragged.tile}
            width={drag.origin.width / textScale}
            figureSize={figureSize}
            shown={shown}
          />
        </Animated.View>
      )}
    </View>
  );
}

/**
 * Cells overlap their neighbours only where the controls stand out over a corner or a tile floats,
 * and there the raised one has to come out on top.
 */
const useStyles = makeStyles(() => ({
  cell: { position: 'absolute' },
  above: { zIndex: 1 },
}));
