import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { look } from '../../../native/look';
import type { MessageDirection } from '../../../storage';
import { Callsign, HighlightFrame, makeStyles, radius, Touchable, type TouchableProps } from '../../../ui';

/** Lines longer than this are hard to follow, however wide the window is. */
const LINE_WIDTH = 560;

interface BubbleProps
  extends Pick<
    TouchableProps,
    'role' | 'aria-label' | 'onPress' | 'onLongPress' | 'accessibilityActions' | 'onAccessibilityAction' | 'scaleTo'
  > {
  readonly side: MessageDirection;
  /** Who wrote it, where several do. */
  readonly sender?: string | null;
  /** Between which callsigns it went, where a conversation joins several. */
  readonly routeLabel?: string | null;
  /** The colour of a state that catches the eye. */
  readonly stripe?: string | null;
  readonly highlighted?: boolean;
  /** For what the station itself hasn't heard. */
  readonly outlined?: boolean;
  readonly children?: ReactNode;
}

/** One message or its like: what others wrote at the start of the list, what the station wrote at its end. */
export function Bubble({ side, sender, routeLabel, stripe, highlighted, outlined, children, ...touch }: BubbleProps) {
  const styles = useStyles();
  const ours = side === 'out';
  return (
    <View style={[styles.place, ours && styles.ourPlace]}>
      {sender ? (
        <View style={styles.sender}>
          <Callsign value={sender} size={12.5} link />
        </View>
      ) : null}
      {routeLabel ? <Text style={styles.routeLabel}>{routeLabel}</Text> : null}
      <Touchable
        role="article"
        scaleTo={0.99}
        {...touch}
        style={[
          styles.bubble,
          ours ? styles.ourCorners : styles.corners,
          ours && styles.ours,
          outlined && styles.outlined,
          stripe ? look.bar(stripe, 3) : null,
        ]}
      >
        {children}
        {highlighted && <HighlightFrame style={ours ? styles.ourCorners : styles.corners} />}
      </Touchable>
    </View>
  );
}

const useStyles = makeStyles(({ colors, type, shadowSm }) => ({
  place: { alignSelf: 'flex-start', alignItems: 'flex-start', maxWidth: '82%', gap: 3 },
  ourPlace: { alignSelf: 'flex-end', alignItems: 'flex-end' },
  sender: { paddingHorizontal: 4, paddingTop: 4 },
  routeLabel: { ...type.caption, paddingHorizontal: 4, paddingTop: 4 },
  bubble: {
    maxWidth: LINE_WIDTH,
    paddingHorizontal: 13,
    paddingVertical: 8,
    gap: 4,
    backgroundColor: colors.surfaceRaised,
    overflow: 'hidden',
    ...shadowSm,
  },
  ours: { backgroundColor: colors.brand200 },
  outlined: { backgroundColor: colors.bg, borderWidth: 1, borderColor: colors.border },
  /** The one near the edge shows who speaks. */
  corners: { borderRadius: radius.card, borderBottomLeftRadius: radius.chip },
  ourCorners: { borderRadius: radius.card, borderBottomRightRadius: radius.chip },
}));
