/*
 * Draws the square SOS button at the lower left of the map, which pushes the emergency screen on
 * top, so going back leads to the map again.
 */
import { router } from 'expo-router';
import { useT } from '../../../foundation/locale/i18n-provider';
import { FixedText, fonts, makeStyles, radius, Touchable } from '../../../ui';
import { useMapArea } from '../canvas/map-area';
import { CONTROL_SIZE, CONTROLS_BOTTOM } from './control-columns';

/** Opens the emergency screen from the map. */
export function SosButton() {
  const styles = useStyles();
  const t = useT();
  // Lifts the button above whatever covers the map's foot: with 100 points covered it stands at
  // 148.
  const { covered } = useMapArea();
  return (
    <Touchable
      role="button"
      aria-label={t('map.sos.a11y')}
      hitSlop={6}
      onPress={() => router.push('/emergency')}
      style={[styles.button, { bottom: CONTROLS_BOTTOM + covered.bottom }]}
    >
      <FixedText style={styles.text}>{t('map.sos')}</FixedText>
    </Touchable>
  );
}

/**
 * `left` matches the coverage note's edge, and the note moves up by this button's size plus a gap.
 * A change of size belongs in `CONTROL_SIZE`, which both use.
 */
const useStyles = makeStyles(({ colors, stateColors, shadowSm }) => ({
  button: {
    position: 'absolute',
    left: 12,
    width: CONTROL_SIZE,
    height: CONTROL_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.control,
    borderWidth: 2,
    borderColor: stateColors.failed,
    backgroundColor: colors.mapPanel,
    ...shadowSm,
  },
  text: { fontFamily: fonts.heading, fontSize: 13, color: stateColors.failed },
}));
