import { useState } from 'react';
import { View } from 'react-native';
import { type Translate, useT } from '../../foundation/locale/i18n-provider';
import { LoopingView } from '../../native/looping-view';
import type { LoopClock, Track } from '../../native/looping-view/api';
import { useMotion } from '../../ui/motion';
import { FixedText } from '../../ui/text/fixed-text';
import { fonts, makeStyles, radius } from '../../ui/theme';
import type { NavBadge } from './badges';
import type { NavItem } from './places';

interface BadgeProps {
  readonly badge: NavBadge;
  /** Icons stand so close together that the word "New" would cover them. */
  readonly tight?: boolean;
}

/** What stands over the icon of a place, at its upper right. Screen readers hear of it in the place's label. */
export function Badge({ badge, tight = false }: BadgeProps) {
  const styles = useStyles();
  if (badge.count) {
    return (
      <View style={styles.corner}>
        <CountBadge count={badge.count} />
      </View>
    );
  }
  if (badge.dot) return <Dot kind={badge.dot} />;
  if (badge.isNew && tight) return <Dot kind="attention" />;
  return badge.isNew ? <NewSticker placement="icon" /> : null;
}

/** A number that gives a beat when it rises. */
export function CountBadge({ count }: { readonly count: number }) {
  const styles = useStyles();
  const motion = useMotion();
  const [shown, setShown] = useState({ count, rises: 0 });
  if (count !== shown.count) setShown({ count, rises: shown.rises + (count > shown.count ? 1 : 0) });
  return (
    <LoopingView
      key={shown.rises}
      clock={BEAT_CLOCK}
      scale={motion && shown.rises > 0 ? BEAT : undefined}
      style={styles.count}
    >
      <FixedText aria-hidden style={styles.countText}>
        {count > 99 ? '99+' : count}
      </FixedText>
    </LoopingView>
  );
}

export function Dot({ kind }: { readonly kind: 'attention' | 'alarm' }) {
  const styles = useStyles();
  return <View style={[styles.dot, kind === 'alarm' && styles.alarm]} />;
}

/** Over an icon it may be wider than that; in a row it stands by itself. */
export function NewSticker({ placement }: { readonly placement: 'icon' | 'row' }) {
  const styles = useStyles();
  const t = useT();
  const pill = (
    <View aria-hidden style={styles.sticker}>
      <FixedText style={styles.stickerText} numberOfLines={1}>
        {t('nav.new')}
      </FixedText>
    </View>
  );
  return placement === 'row' ? (
    pill
  ) : (
    <View pointerEvents="none" style={styles.stickerOverIcon}>
      {pill}
    </View>
  );
}

/** What a screen reader says of a place. Dots are for the eye: the screen behind them explains itself. */
export function placeLabel(t: Translate, { label }: NavItem, { count, isNew }: NavBadge): string {
  if (count) return `${t(label)}, ${count}`;
  return isNew ? `${t(label)}, ${t('nav.new')}` : t(label);
}

const BEAT_CLOCK: LoopClock = { loopMs: 290, loops: 1, stillAt: null };
const BEAT: Track = [
  [0, 1, 'slowing'],
  [0.38, 1.3, 'slowing'],
  [1, 1],
];

const useStyles = makeStyles(({ colors, stateColors, labelCase }) => ({
  corner: { position: 'absolute', top: -6, left: '58%' },
  count: {
    minWidth: 17,
    height: 17,
    paddingHorizontal: 4.5,
    borderRadius: radius.pill,
    backgroundColor: colors.brand500,
    alignItems: 'center',
    justifyContent: 'center',
  },
  countText: { fontFamily: fonts.monoSemi, fontSize: 10, lineHeight: 13, color: colors.onBrand },
  dot: {
    position: 'absolute',
    top: -2,
    right: -3,
    width: 8,
    height: 8,
    borderRadius: radius.pill,
    backgroundColor: colors.brand500,
  },
  alarm: { backgroundColor: stateColors.failed },
  sticker: {
    height: 14,
    paddingHorizontal: 5,
    borderRadius: radius.pill,
    backgroundColor: colors.brand500,
    justifyContent: 'center',
  },
  stickerText: {
    fontFamily: fonts.heading,
    fontSize: 8,
    lineHeight: 11,
    letterSpacing: 0.4,
    textTransform: labelCase,
    color: colors.onBrand,
  },
  stickerOverIcon: { position: 'absolute', top: -9, left: -20, right: -20, alignItems: 'center' },
}));
