/*
 * Draws the small handle that opens the drawer, with a chevron that can bounce and glow to draw
 * attention to itself. DrawerHandle turns the number of bounces into a key and a flag for
 * HandleChevron, which lays a brighter copy of the icon over the first while both animations play
 * once.
 */
import { useT } from '../../foundation/locale/i18n-provider';
import { LoopingView } from '../../native/looping-view';
import type { LoopClock, Track } from '../../native/looping-view/api';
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

/**
 * The key makes each bounce start afresh: when bounces goes from 1 to 2, React mounts a new
 * chevron, whose single loop plays from its beginning. At 0 it stands still.
 */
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

/**
 * With the handle's own 44 by 20, this makes a touch area of 124 by 30; in a rail it is 68 by 32.
 */
const BAR_SLOP = { top: 6, bottom: 4, left: 40, right: 40 };
const RAIL_SLOP = { top: 6, bottom: 6, left: 12, right: 12 };

export function HandleChevron({ open, bouncing }: { readonly open: boolean; readonly bouncing: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <LoopingView clock={LIFT_CLOCK} moves={bouncing ? { to: 'down', by: LIFT } : undefined}>
      <IconDrawer size={16} open={open} color={open ? colors.brand600 : colors.neutral600} />
      {bouncing && (
        <LoopingView clock={GLOW_CLOCK} opacity={GLOW} style={styles.glow}>
          <IconDrawer size={16} open={open} color={colors.brand500} />
        </LoopingView>
      )}
    </LoopingView>
  );
}

/** Up within 150 ms and down within 190, twice. */
const LIFT_CLOCK: LoopClock = { loopMs: 680, loops: 1, stillAt: null };
const LIFT: Track = [
  [0, 0, 'slowing'],
  [0.22, -6, 'quickening'],
  [0.5, 0, 'slowing'],
  [0.72, -6, 'quickening'],
  [1, 0],
];

/**
 * The glow runs 70 ms longer than the lift: it is full after 150 ms, holds until about 530 and is
 * gone at 750.
 */
const GLOW_CLOCK: LoopClock = { loopMs: 750, loops: 1, stillAt: null };
const GLOW: Track = [
  [0, 0],
  [0.2, 1],
  [0.71, 1],
  [1, 0],
];

const useStyles = makeStyles(() => ({
  handle: { alignSelf: 'center', alignItems: 'center', justifyContent: 'center', width: 44, height: 20 },
  glow: { position: 'absolute', top: 0, left: 0 },
}));
