/*
 * Draws the dark opening page: the logo, a tagline, and three rings that spread from the antenna's
 * tip for as long as motion is allowed. The rings share one loop and differ in their delay alone,
 * so they follow each other evenly.
 */
import { Text, View } from 'react-native';
import splashIcon from '../../assets/images/splash-icon.png';
import { useT } from '../../foundation/locale/i18n-provider';
import { LoopingView } from '../../native/looping-view';
import type { Track } from '../../native/looping-view/api';
import { PackedPicture } from '../../native/packed-picture';
import { fonts, makeStyles, useMotion } from '../../ui';
import { DARK_INK, StepFrame } from './step-kit';

const STAGE = 260;
/**
 * A ring's full width. `GROWING` starts it at a tenth of that, 22.4, and ends at 224.
 */
const RING = 224;
/** The tip of the logo's antenna. */
const TIP = { x: 0.506 * STAGE, y: 0.1875 * STAGE };

/**
 * `DELAYS` has to change along with this, or the gaps between the rings become uneven.
 */
const PERIOD_MS = 3600;
/** A third of the period apart. */
const DELAYS = [0, 1200, 2400];
const GROWING: Track = [
  [0, 0.1],
  [1, 1],
];
/** Not there before its first turn. */
const VANISHING: Track = [
  [0, 0],
  [0.0001, 0.8],
  [1, 0],
];

export function WelcomeStep() {
  const styles = useStyles();
  const t = useT();
  const motion = useMotion();
  return (
    <StepFrame dark style={styles.page}>
      <View style={styles.stage}>
        {motion && DELAYS.map((delay) => <Ring key={delay} delay={delay} />)}
        <PackedPicture source={splashIcon} size={STAGE} label="Quilvane" />
      </View>
      <Text style={styles.tagline}>{t('onboarding.welcome.tagline')}</Text>
    </StepFrame>
  );
}

/** A wave that leaves the antenna. */
function Ring({ delay }: { readonly delay: number }) {
  const styles = useStyles();
  const clock = { loopMs: PERIOD_MS, delayMs: delay, slows: true, stillAt: null };
  return <LoopingView clock={clock} scale={GROWING} opacity={VANISHING} style={styles.ring} />;
}

/**
 * Each ring is centred on `TIP`: left is 131.56 - 112 = 19.56 and top is 48.75 - 112 = -63.25, so
 * a full-grown ring reaches above the stage.
 */
const useStyles = makeStyles(({ colors }) => ({
  page: { alignItems: 'center', justifyContent: 'center' },
  stage: { width: STAGE, height: STAGE },
  ring: {
    position: 'absolute',
    left: TIP.x - RING / 2,
    top: TIP.y - RING / 2,
    width: RING,
    height: RING,
    borderRadius: RING / 2,
    borderWidth: 2,
    borderColor: colors.brand500,
  },
  tagline: {
    marginTop: 12,
    textAlign: 'center',
    fontFamily: fonts.body,
    fontSize: 14,
    lineHeight: 21,
    color: DARK_INK,
    opacity: 0.78,
  },
}));
