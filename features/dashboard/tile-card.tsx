/*
 * Draws one tile of the board and takes its input: touches go to a LiftTouch, right clicks open a
 * menu, and keys and assistive technology reach a focusable layer that fills the card. Menu and
 * accessibility actions come from one array, so both offer the same moves, shapes and removal.
 * What the tile says is worked out by useTileContent, and TileBody turns it into a face with bars,
 * pass rows or nothing inside. The copy that floats under the finger takes the same path, without
 * any of the input.
 */
import { useEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { pointer } from '../../native/pointer';
import {
  ActionSheet,
  type LiftReactions,
  LiftTouch,
  makeStyles,
  radius,
  rightClickProps,
  useClock,
  useUnits,
} from '../../ui';
import { Bars } from './bars';
import { PassRows } from './pass-rows';
import { type DashboardTile, shapeOf, TILE_SHAPES, type TileShape } from './placement';
import { issTileContent, type Shown, type TileContent, tileContent } from './tile-content';
import { TileFace } from './tile-face';
import { isIssTile } from './tile-specs';

interface TileCardProps extends LiftReactions {
  readonly tile: DashboardTile;
  readonly width: number;
  readonly figureSize: number;
  readonly shown: Shown;
  /** A copy of it follows the finger. */
  readonly lifted: boolean;
  /** It can be removed and reshaped. */
  readonly active: boolean;
  /**
   * Called with the first day of the picked bar, or with null when the pick is cleared. It goes to
   * the chart and is kept out of the reactions that the touch reads.
   */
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
  // The LiftTouch is made once and outlives many renders, so it reads its callbacks through this
  // ref. Given the reactions directly, it would go on calling those of the first render.
  const now = useRef(reactions);
  now.current = reactions;
  // Settles the role, the pressed look and what Enter does: this kind of tile opens, the others
  // bring up their menu.
  const opens = isIssTile(tile.id);
  const [pressed, setPressed] = useState(false);
  // The initializer runs once, so whether presses are reported is fixed by the id at mount. A card
  // is expected to keep its tile for as long as it lives.
  const [touch] = useState(() => new LiftTouch(() => now.current, opens ? setPressed : undefined));
  const [keepsTouch] = useState(() => pointer.dragProps(() => touch.isLifted));
  // Ends a touch that is still under way when the card goes away; the touch keeps its identity, so
  // a new render doesn't end it.
  useEffect(() => () => touch.end(), [touch]);
  const [menu, setMenu] = useState(false);

  const { onPress, onMove, onReshape, onRemove } = reactions;
  // Names have to be unique, because an accessibility action is found again by its name, and the
  // one called 'remove' is marked as destructive in the menu. The tile's own shape is left out: a
  // tall tile is offered small, wide and large.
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
    // Alt with the left arrow gives -1, one place earlier. An arrow without Alt is let through
    // untouched.
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key] as 1 | -1 | undefined;
    const isPress = event.key === 'Enter' || event.key === ' ';
    if (!isPress && !(step && event.altKey)) return;
    // Reached by handled keys alone, so that a space doesn't scroll the page while Tab keeps its
    // effect.
    event.preventDefault();
    if (step) onMove(step);
    else if (opens) onPress();
    else setMenu(true);
  }

  return (
    <View
      {...touch.handlers}
      {...keepsTouch}
      // A finger that is held still means to lift the tile; browsers take it for a right click as well.
      {...rightClickProps(() => !touch.isUnderWay && setMenu(true))}
      style={[styles.card, opens && pressed && styles.pressed, lifted && styles.lifted]}
    >
      <View
        accessible
        role={opens ? 'button' : 'group'}
        aria-label={`${spoken(content, t('dashboard.rfOnly'))} · ${t(`dashboard.shape.${shapeOf(tile)}`)}`}
        accessibilityActions={[
          ...(opens ? [{ name: 'activate' }] : []),
          ...actions.map(({ name, label }) => ({ name, label })),
        ]}
        onAccessibilityAction={({ nativeEvent }) => {
          // 'activate' isn't in the list, so it finds nothing here and falls through to onPress.
          const action = actions.find(({ name }) => name === nativeEvent.actionName);
          if (action) action.run();
          else onPress();
        }}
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
  /**
   * Left out by the floating copy, whose bars then get neither a selection nor a handler.
   */
  readonly onSelectDay?: (day: string | null) => void;
}

/**
 * Bars go before passes. With neither, the face gets false as its child and lays itself out for
 * figures alone.
 */
function TileBody({ tile, width, figureSize, content, onSelectDay }: TileBodyProps) {
  const t = useT();
  const { label, figures, rfOnly, bars, stack, passes } = content;
  const shape = shapeOf(tile);
  // A small tile can have a stack but no bars, so the parts are coloured only when this holds too.
  const hasChart = bars.length > 0;
  return (
    <TileFace
      shape={shape}
      width={width}
      figureSize={figureSize}
      label={label}
      dates={content.dates}
      figures={figures}
      rfOnly={rfOnly}
      coloured={stack !== null && hasChart}
    >
      {hasChart ? (
        <Bars
          bars={bars}
          label={t('dashboard.a11y.chart', { label })}
          selectedText={content.days ?? ''}
          stack={stack}
          internet={content.internet}
          selected={onSelectDay ? content.selected : null}
          onSelect={onSelectDay && ((index) => onSelectDay(index === null ? null : bars[index]!.from))}
        />
      ) : (
        passes.length > 0 && (
          <PassRows rows={passes} roomy={shape === 'wide' || shape === 'large'} beside={shape === 'wide'} />
        )
      )}
    </TileFace>
  );
}

/**
 * Every hook runs before the choice between the two kinds, so that their order is the same for
 * each tile.
 */
function useTileContent(tile: DashboardTile, shown: Shown): TileContent {
  const t = useT();
  const units = useUnits();
  const { clock } = useClock();
  return isIssTile(tile.id) ? issTileContent(tile, shown, clock, t) : tileContent(tile, shown, units, t);
}

/**
 * Stands in for the visible text, which the face hides from screen readers. Missing pieces are
 * dropped: a value of 12 without unit or detail leaves the label and "12". A zero stays, because
 * the value is text.
 */
function spoken({ label, figures, rfOnly, passes }: TileContent, rfOnlyText: string): string {
  if (rfOnly) return `${label}, ${rfOnlyText}`;
  const { value, unit, detail } = figures ?? {};
  return [label, value, unit, detail, ...passes.map(({ time, peak }) => `${time} ${peak}`)].filter(Boolean).join(' · ');
}

/**
 * The focusable layer is placed absolutely and drawn before the body, so the chart lies above it,
 * and the border of an active tile takes no room from the content.
 */
const useStyles = makeStyles(({ colors, shadowSm, shadowLg }) => ({
  card: {
    flex: 1,
    borderRadius: radius.card,
    backgroundColor: colors.surfaceRaised,
    ...shadowSm,
    ...({ userSelect: 'none', WebkitTouchCallout: 'none' } as object),
  },
  pressed: { backgroundColor: colors.pressed },
  lifted: { opacity: 0.25 },
  floating: shadowLg,
  spoken: { position: 'absolute', top: 0, left: 0, right: 0, bottom: 0, borderRadius: radius.card },
  active: { borderWidth: 2, borderColor: colors.brand500 },
}));
