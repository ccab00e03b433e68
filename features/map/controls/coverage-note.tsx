/*
 * Shows a small card at the lower left of the map that tells which coverage is drawn. The text is
 * picked in order: a lasting message when nothing is in view, else a passing hint from `useHint`,
 * else nothing. Both fall silent while the layer panel is open.
 */
import { useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, radius, useTheme } from '../../../ui';
import { useMapArea } from '../canvas/map-area';
import { CONTROL_GAP, CONTROL_SIZE, CONTROLS_BOTTOM } from './control-columns';

const HINT_MS = 6000;

interface CoverageNoteProps {
  readonly isOn: boolean;
  /** The layer panel is in its place. What changes meanwhile is told once that has gone. */
  readonly isHidden: boolean;
  /** There is none in view. */
  readonly isMissing: boolean;
  readonly digi: string | null;
  readonly scope: 'mine' | 'everyone';
  readonly aboveSos: boolean;
}

/** Says whose coverage the map has begun to show, or that there is none. */
export function CoverageNote({ isOn, isHidden, isMissing, digi, scope, aboveSos }: CoverageNoteProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { covered } = useMapArea();
  const hint = useHint(isOn, isHidden, digi);

  function text(): string | null {
    if (isMissing && digi !== null) return t('map.coverage.emptyDigi', { name: digi });
    if (isMissing) return t(scope === 'mine' ? 'map.coverage.emptyMine' : 'map.coverage.emptyEveryone');
    if (hint === null) return null;
    if (hint !== '') return t('map.coverage.showingDigi', { name: hint });
    return t(scope === 'mine' ? 'map.coverageOption.mine.note' : 'map.coverage.showingEveryone');
  }

  const said = text();
  // Stands as high as the lowest control, and one button plus gap higher where the SOS button
  // takes the corner: 48 + 42 + 8 = 98, on top of whatever covers the map's foot.
  const bottom = CONTROLS_BOTTOM + covered.bottom + (aboveSos ? CONTROL_SIZE + CONTROL_GAP : 0);
  // The outer view stays mounted even without a card, so a screen reader sees its text change
  // inside an existing status region.
  return (
    <View pointerEvents="none" role="status" style={[styles.place, { bottom }]}>
      {said !== null && !isHidden && (
        <View style={styles.card}>
          <Text style={type.secondary}>{said}</Text>
        </View>
      )}
    </View>
  );
}

/** For a moment the digipeater that has come into focus; empty after one has left it. */
function useHint(isOn: boolean, isHidden: boolean, digi: string | null): string | null {
  const [hint, setHint] = useState<string | null>(null);
  const before = useRef<string | null>(null);
  useEffect(() => {
    // Leaves `before` untouched, so after the panel closes the comparison is with what was last
    // seen before it opened.
    if (isHidden) return;
    const last = before.current;
    before.current = isOn ? digi : null;
    // Null to null says nothing, so switching coverage on without a digipeater gives no hint.
    if (!isOn || digi === last) return;
    setHint(digi ?? '');
    const timer = setTimeout(() => setHint(null), HINT_MS);
    return () => {
      clearTimeout(timer);
      setHint(null);
    };
  }, [isOn, isHidden, digi]);
  return hint;
}

const useStyles = makeStyles(({ colors, shadowMd }) => ({
  place: { position: 'absolute', left: 12, right: 76, alignItems: 'flex-start' },
  card: {
    maxWidth: 360,
    paddingVertical: 8,
    paddingHorizontal: 12,
    borderRadius: radius.card,
    backgroundColor: colors.mapPanel,
    ...shadowMd,
  },
}));
