import { useEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import { useT } from '../../foundation/i18n-provider';
import { pointer } from '../../native/pointer';
import { ActionSheet, type LiftReactions, LiftTouch, makeStyles, radius, rightClickProps, useUnits } from '../../ui';
import { Bars } from './bars';
import { type DashboardTile, shapeOf, TILE_SHAPES, type TileShape } from './placement';
import { type Shown, type TileContent, tileContent } from './tile-content';
import { TileFace } from './tile-face';

export interface TileCardProps extends LiftReactions {
  readonly tile: DashboardTile;
  readonly width: number;
  readonly figureSize: number;
  readonly shown: Shown;
  /** A copy of it follows the finger. */
  readonly lifted: boolean;
  /** It can be removed and reshaped. */
  readonly active: boolean;
  readonly onSelectDay: (day: string | null) => void;
  /** By one place, for whoever can't drag; so with what follows. */
  readonly onMove: (by: 1 | -1) => void;
  readonly onReshape: (shape: TileShape) => void;
  readonly onRemove: () => void;
}

/** A tile of the board. It can be held and dragged; right clicks and the keyboard find the same in its menu. */
export function TileCard({ tile, width, figureSize, shown, lifted, active, onSelectDay, ...reactions }: TileCardProps) {
  const styles = useStyles();
  const t = useT();
  const content = useTileContent(tile, shown);
  const now = useRef(reactions);
  now.current = reactions;
  const [touch] = useState(() => new LiftTouch(() => now.current));
  const [keepsTouch] = useState(() => pointer.dragProps(() => touch.isLifted));
  useEffect(() => () => touch.end(), [touch]);
  const [menu, setMenu] = useState(false);

  const { onMove, onReshape, onRemove } = reactions;
  const actions = [
    { name: 'moveEarlier', label: t('more.a11y.moveEarlier'), run: () => onMove(-1) },
    { name: 'moveLater', label: t('more.a11y.moveLater'), run: () => onMove(1) },
    ...TILE_SHAPES.filter((shape) => shape !== shapeOf(tile)).map((shape) => ({
      name: `shape:${shape}`,
      label: t(`dashboard.a11y.shape.${shape}`),
      run: () => onReshape(shape),
    })),
    { name: 'remove', label: t('dashboard.arrange.remove', { label: content.label }), run: onRemove },
  ];

  function key(event: KeyboardEvent) {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key] as 1 | -1 | undefined;
    const opensMenu = event.key === 'Enter' || event.key === ' ';
    if (!opensMenu && !(step && event.altKey)) return;
    event.preventDefault();
    if (opensMenu) setMenu(true);
    else if (step) onMove(step);
  }

  return (
    <View
      {...touch.handlers}
      {...keepsTouch}
      // A finger that is held still means to lift the tile; browsers take it for a right click as well.
      {...rightClickProps(() => !touch.isUnderWay && setMenu(true))}
      style={[styles.card, lifted && styles.lifted]}
    >
      <View
        accessible
        role="group"
        aria-label={spoken(content, t('dashboard.rfOnly'))}
        aria-valuetext={t(`dashboard.shape.${shapeOf(tile)}`)}
        accessibilityActions={actions.map(({ name, label }) => ({ name, label }))}
        onAccessibilityAction={({ nativeEvent }) => actions.find(({ name }) => name === nativeEvent.actionName)?.run()}
        {...({ tabIndex: 0, onKeyDown: key } as object)}
        style={[styles.spoken, active && styles.active]}
      />
      <TileBody tile={tile} width={width} figureSize={figureSize} content={content} onSelectDay={onSelectDay} />
      <ActionSheet
        visible={menu}
        title={content.label}
        actions={actions.map(({ name, label, run }) => ({ label, onPress: run, destructive: name === 'remove' }))}
        onClose={() => setMenu(false)}
      />
    </View>
  );
}

/** The copy that follows the finger. */
export function FloatingTile({
  tile,
  width,
  figureSize,
  shown,
}: Pick<TileCardProps, 'tile' | 'width' | 'figureSize' | 'shown'>) {
  const styles = useStyles();
  return (
    <View style={[styles.card, styles.floating]}>
      <TileBody tile={tile} width={width} figureSize={figureSize} content={useTileContent(tile, shown)} />
    </View>
  );
}

interface TileBodyProps {
  readonly tile: DashboardTile;
  readonly width: number;
  readonly figureSize: number;
  readonly content: TileContent;
  readonly onSelectDay?: (day: string | null) => void;
}

function TileBody({ tile, width, figureSize, content, onSelectDay }: TileBodyProps) {
  const t = useT();
  const { label, figures, rfOnly, bars, stack } = content;
  const hasChart = bars.length > 0;
  return (
    <TileFace
      shape={shapeOf(tile)}
      width={width}
      figureSize={figureSize}
      label={label}
      dates={content.dates}
      figures={figures}
      rfOnly={rfOnly}
      coloured={stack !== null && hasChart}
    >
      {hasChart && (
        <Bars
          bars={bars}
          label={t('dashboard.a11y.chart', { label })}
          selectedText={content.days ?? ''}
          stack={stack}
          internet={content.internet}
          selected={onSelectDay ? content.selected : null}
          onSelect={onSelectDay && ((index) => onSelectDay(index === null ? null : bars[index]!.from))}
        />
      )}
    </TileFace>
  );
}

function useTileContent(tile: DashboardTile, shown: Shown): TileContent {
  return tileContent(tile, shown, useUnits(), useT());
}

function spoken({ label, figures, rfOnly }: TileContent, rfOnlyText: string): string {
  if (rfOnly) return `${label}, ${rfOnlyText}`;
  const { value, unit, detail } = figures ?? {};
  return [label, value, unit, detail].filter(Boolean).join(' · ');
}

const useStyles = makeStyles(({ colors, shadowSm, shadowLg }) => ({
  card: {
    flex: 1,
    borderRadius: radius.card,
    backgroundColor: colors.surfaceRaised,
    ...shadowSm,
    ...({ userSelect: 'none', WebkitTouchCallout: 'none' } as object),
  },
  lifted: { opacity: 0.25 },
  floating: shadowLg,
  spoken: { position: 'absolute', top: 0, left: 0, right: 0, bottom: 0, borderRadius: radius.card },
  active: { borderWidth: 2, borderColor: colors.brand500 },
}));
