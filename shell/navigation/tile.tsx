import { useEffect, useRef, useState } from 'react';
import { type GestureResponderEvent, PanResponder, Text, View } from 'react-native';
import { useT } from '../../foundation/i18n-provider';
import { makeStyles, radius, useTheme } from '../../ui/theme';
import type { NavBadge } from './badges';
import { PlaceMark } from './marks';
import type { Point } from './place-drag';
import type { NavItem } from './places';

/** A finger that rests this long lifts the tile. */
const HOLD_MS = 350;
/** One that has gone further than this before means something else. */
const MOVED = 8;

export interface TileProps {
  readonly item: NavItem;
  readonly badge: NavBadge;
  /** What a screen reader says. */
  readonly label: string;
  readonly onPress: () => void;
  /** With the place of the finger within the tile. */
  readonly onPickUp: (touch: Point) => void;
  /** With the way from where the finger came down. */
  readonly onDragMove: (offset: Point) => void;
  readonly onDrop: () => void;
  /** By one place, for whoever can't drag. */
  readonly onStep: (by: 1 | -1) => void;
}

/** A place in the drawer. It can be pressed, and held and dragged. */
export function Tile({ item, badge, label, ...reactions }: TileProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const [pressed, setPressed] = useState(false);
  const now = useRef(reactions);
  now.current = reactions;
  const [touch] = useState(() => new TileTouch(() => now.current, setPressed));
  useEffect(() => () => touch.end(), [touch]);

  return (
    <View
      {...touch.handlers}
      accessible
      role="button"
      aria-label={label}
      accessibilityActions={[
        { name: 'activate' },
        { name: 'moveEarlier', label: t('more.a11y.moveEarlier') },
        { name: 'moveLater', label: t('more.a11y.moveLater') },
      ]}
      onAccessibilityAction={({ nativeEvent: { actionName } }) => {
        if (actionName === 'activate') reactions.onPress();
        else reactions.onStep(actionName === 'moveEarlier' ? -1 : 1);
      }}
      style={[styles.tile, pressed && { backgroundColor: colors.pressed }]}
    >
      <TileBody item={item} badge={badge} color={colors.text} />
    </View>
  );
}

export interface TileBodyProps {
  readonly item: NavItem;
  readonly badge: NavBadge;
  readonly color: string;
  readonly raised?: boolean;
}

export function TileBody({ item, badge, color, raised = false }: TileBodyProps) {
  const styles = useStyles();
  const t = useT();
  const PlaceIcon = item.icon;
  return (
    // The touch has to fall on the tile itself, which tells where in it that was.
    <View pointerEvents="none" style={[styles.body, raised && styles.raised]}>
      <View>
        <PlaceIcon size={24} color={badge.tint ?? color} />
        <PlaceMark badge={badge} />
      </View>
      <Text style={styles.label} numberOfLines={1} allowFontScaling={false}>
        {t(item.label)}
      </Text>
    </View>
  );
}

type Reactions = Omit<TileProps, 'item' | 'badge' | 'label'>;

/** One finger on a tile, from coming down to going up. */
class TileTouch {
  private readonly reactions: () => Reactions;
  private readonly showPressed: (pressed: boolean) => void;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private state: 'none' | 'held' | 'moved' | 'lifted' = 'none';

  constructor(reactions: () => Reactions, showPressed: (pressed: boolean) => void) {
    this.reactions = reactions;
    this.showPressed = showPressed;
  }

  readonly handlers = {
    ...PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      // A lifted tile keeps the touch, or the sheet would take it for the swipe that closes it.
      onPanResponderTerminationRequest: () => this.state !== 'lifted',
      onPanResponderGrant: (event) => this.begin(event),
      onPanResponderMove: (_, { dx, dy }) => this.move(dx, dy),
      onPanResponderRelease: () => {
        const isPress = this.state === 'held';
        this.end();
        if (isPress) this.reactions().onPress();
      },
      onPanResponderTerminate: () => this.end(),
    }).panHandlers,
    ...({
      tabIndex: 0,
      // A mouse or finger was dealt with above; this is a screen reader's.
      onClick: (event: { detail?: number }) => event.detail === 0 && this.reactions().onPress(),
      onKeyDown: (event: KeyboardEvent) => this.key(event),
    } as object),
  };

  end(): void {
    clearTimeout(this.timer);
    const wasLifted = this.state === 'lifted';
    this.state = 'none';
    this.showPressed(false);
    if (wasLifted) this.reactions().onDrop();
  }

  private begin({ nativeEvent }: GestureResponderEvent): void {
    const at = { x: nativeEvent.locationX, y: nativeEvent.locationY };
    this.state = 'held';
    this.showPressed(true);
    this.timer = setTimeout(() => {
      this.state = 'lifted';
      this.showPressed(false);
      this.reactions().onPickUp(at);
    }, HOLD_MS);
  }

  private move(dx: number, dy: number): void {
    if (this.state === 'lifted') this.reactions().onDragMove({ x: dx, y: dy });
    if (this.state !== 'held' || Math.max(Math.abs(dx), Math.abs(dy)) <= MOVED) return;
    clearTimeout(this.timer);
    this.state = 'moved';
    this.showPressed(false);
  }

  private key(event: KeyboardEvent): void {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key] as 1 | -1 | undefined;
    const isPress = event.key === 'Enter' || event.key === ' ';
    if (!isPress && !(step && event.altKey)) return;
    event.preventDefault();
    if (isPress) this.reactions().onPress();
    else if (step) this.reactions().onStep(step);
  }
}

const useStyles = makeStyles(({ colors, type, shadowMd }) => ({
  tile: { borderRadius: radius.control, ...({ cursor: 'pointer', userSelect: 'none', touchAction: 'none' } as object) },
  body: { alignItems: 'center', gap: 5, paddingTop: 12, paddingBottom: 9, paddingHorizontal: 2 },
  raised: { borderRadius: radius.control, backgroundColor: colors.surfaceRaised, ...shadowMd },
  label: { ...type.tabLabel, color: colors.text, maxWidth: '100%' },
}));
