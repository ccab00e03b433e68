/*
 * Shows the square map on a page of its own, with a caption laid over it. The page keeps one text,
 * which starts as the route's "q" and is replaced by the locator of a tapped square. That text is
 * resolved against the stations heard, and the resulting target goes to both the map and the
 * caption.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStationsValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  Callsign,
  fonts,
  makeStyles,
  radius,
  routeParam,
  SettingsPage,
  useFullBleed,
  useTheme,
  useUnits,
} from '../../ui';
import { GridSquareMap } from './grid-square-map';
import { describeGridRange, type GridHere, type GridTarget, resolveGridTarget } from './grid-target';
import { useGridHere } from './use-grid-here';

/** Grid squares on a map that fills the page. */
export function GridMapScreen() {
  useFullBleed();
  const styles = useStyles();
  const t = useT();
  const { q } = useLocalSearchParams();
  // The route's value is read at the first render; after that, taps on the map decide.
  const [text, setText] = useState(() => routeParam(q));
  const { here } = useGridHere();
  // Text that is empty, unreadable or not heard counts as no target, and the caption then shows
  // its hint.
  const target = useStationsValue(({ stations }) => {
    const lookup = resolveGridTarget(text, stations);
    return lookup.kind === 'target' ? lookup.target : null;
  });
  return (
    <SettingsPage wide title={t('grid.map.title')}>
      <View style={styles.map}>
        <GridSquareMap own={here} target={target} onPick={setText} />
        <Caption target={target} here={here} />
      </View>
    </SettingsPage>
  );
}

/**
 * Lies over the map but takes no touches, so a tap on it still reaches the square beneath.
 */
function Caption({ target, here }: { readonly target: GridTarget | null; readonly here: GridHere | null }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const units = useUnits();
  if (!target) {
    return (
      <View pointerEvents="none" style={styles.caption}>
        <Text style={type.secondary}>{t('grid.map.hint')}</Text>
      </View>
    );
  }
  // Without an own place there is nothing to measure from: range stays undefined, and the locator
  // stands alone.
  const { range, heading } = here ? describeGridRange(here, target, units) : {};
  return (
    <View pointerEvents="none" aria-live="polite" style={styles.caption}>
      <View style={styles.line}>
        <Text style={styles.locator}>{target.grid}</Text>
        {target.kind === 'station' && <Callsign value={target.callsign} />}
      </View>
      {range !== undefined && <Text style={type.secondary}>{`${range} · ${heading}`}</Text>}
    </View>
  );
}

const useStyles = makeStyles(({ colors, shadowSm }) => ({
  map: { flex: 1, overflow: 'hidden' },
  caption: {
    position: 'absolute',
    top: 8,
    left: 8,
    maxWidth: '70%',
    gap: 2,
    paddingVertical: 8,
    paddingHorizontal: 12,
    borderRadius: radius.card,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.mapPanel,
    ...shadowSm,
  },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 10 },
  locator: { fontFamily: fonts.monoSemi, fontSize: 17, lineHeight: 22, color: colors.text },
}));
