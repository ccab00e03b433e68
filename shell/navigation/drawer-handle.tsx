import Animated from 'react-native-reanimated';
import { useT } from '../../foundation/i18n-provider';
import { IconDrawer } from '../../ui/icons';
import { makeStyles, useTheme } from '../../ui/theme';
import { Touchable } from '../../ui/touchable';

interface DrawerHandleProps {
  readonly rail: boolean;
  readonly open: boolean;
  /** How often it has drawn attention to itself; once more plays it again. */
  readonly bounces: number;
  readonly onPress: () => void;
}

export function DrawerHandle({ rail, open, bounces, onPress }: DrawerHandleProps) {
  const styles = useStyles();
  const t = useT();
  return (
    <Touchable
      role="button"
      aria-label={t('nav.tab.more')}
      accessibilityHint={t('nav.tab.moreHint')}
      aria-expanded={open}
      hitSlop={rail ? RAIL_SLOP : BAR_SLOP}
      onPress={onPress}
      style={styles.handle}
    >
      <HandleChevron key={bounces} open={open} bouncing={bounces > 0} />
    </Touchable>
  );
}

const BAR_SLOP = { top: 6, bottom: 4, left: 40, right: 40 };
const RAIL_SLOP = { top: 6, bottom: 6, left: 12, right: 12 };

export function HandleChevron({ open, bouncing }: { readonly open: boolean; readonly bouncing: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Animated.View style={bouncing && BOUNCE}>
      <IconDrawer size={16} open={open} color={open ? colors.brand600 : colors.neutral600} />
      {bouncing && (
        <Animated.View style={[styles.glow, GLOW]}>
          <IconDrawer size={16} open={open} color={colors.brand500} />
        </Animated.View>
      )}
    </Animated.View>
  );
}

const RISE = { transform: [{ translateY: 0 }], animationTimingFunction: 'ease-out' } as const;
const FALL = { transform: [{ translateY: -6 }], animationTimingFunction: 'ease-in' } as const;

/** Up within 150 ms and down within 190, twice. */
const BOUNCE = {
  animationName: { '0%': RISE, '22%': FALL, '50%': RISE, '72%': FALL, '100%': RISE },
  animationDuration: '680ms',
} as const;

const GLOW = {
  animationName: { '0%': { opacity: 0 }, '20%': { opacity: 1 }, '71%': { opacity: 1 }, '100%': { opacity: 0 } },
  animationDuration: '750ms',
} as const;

const useStyles = makeStyles(() => ({
  handle: { alignSelf: 'center', alignItems: 'center', justifyContent: 'center', width: 44, height: 20 },
  glow: { position: 'absolute', top: 0, left: 0, opacity: 0 },
}));
