import { useEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { pointer } from '../../native/pointer';
import { type LiftReactions, LiftTouch } from '../../ui/lift-touch';
import { FixedText } from '../../ui/text/fixed-text';
import { makeStyles, radius, useTheme } from '../../ui/theme';
import type { NavBadge } from './badges';
import { Badge } from './marks';
import type { NavItem } from './places';

/** What a sixth of a phone's width holds; "Einstellungen" has more. */
const FITTING_LETTERS = 11;

interface TileProps extends LiftReactions {
  readonly item: NavItem;
  readonly badge: NavBadge;
  /** What a screen reader says. */
  readonly label: string;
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
  const [touch] = useState(() => new LiftTouch(() => now.current, setPressed));
  // A finger that lifts no tile scrolls the drawer, which is higher than a phone that lies on its side.
  const [keepsTouch] = useState(() => pointer.dragProps(() => touch.isLifted));
  useEffect(() => () => touch.end(), [touch]);

  function key(event: KeyboardEvent) {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key] as 1 | -1 | undefined;
    const isPress = event.key === 'Enter' || event.key === ' ';
    if (!isPress && !(step && event.altKey)) return;
    event.preventDefault();
    if (isPress) reactions.onPress();
    else if (step) reactions.onStep(step);
  }

  return (
    <View
      {...touch.handlers}
      {...keepsTouch}
      {...({
        tabIndex: 0,
        // A mouse or finger was dealt with already; this is a screen reader's.
        onClick: (event: { detail?: number }) => event.detail === 0 && reactions.onPress(),
        onKeyDown: key,
      } as object)}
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

interface TileBodyProps {
  readonly item: NavItem;
  readonly badge: NavBadge;
  readonly color: string;
  readonly raised?: boolean;
}

export function TileBody({ item, badge, color, raised = false }: TileBodyProps) {
  const styles = useStyles();
  const t = useT();
  const PlaceIcon = item.icon;
  const label = t(item.label);
  return (
    // The touch has to fall on the tile itself, which tells where in it that was.
    <View pointerEvents="none" style={[styles.body, raised && styles.raised]}>
      <View>
        <PlaceIcon size={24} color={badge.tint ?? color} />
        <Badge badge={badge} />
      </View>
      <FixedText style={[styles.label, label.length > FITTING_LETTERS && styles.longLabel]} numberOfLines={1}>
        {label}
      </FixedText>
    </View>
  );
}

const useStyles = makeStyles(({ colors, type, shadowMd }) => ({
  tile: {
    borderRadius: radius.control,
    ...({ cursor: 'pointer', userSelect: 'none', WebkitTouchCallout: 'none' } as object),
  },
  body: { alignItems: 'center', gap: 5, paddingTop: 12, paddingBottom: 9 },
  raised: { borderRadius: radius.control, backgroundColor: colors.surfaceRaised, ...shadowMd },
  label: { ...type.tabLabel, lineHeight: 14, color: colors.text, maxWidth: '100%' },
  longLabel: { fontSize: 8.5 },
}));
