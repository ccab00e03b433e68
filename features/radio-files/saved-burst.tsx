import { StyleSheet, Text, View } from 'react-native';
import Animated, { FadeIn, FadeOut, ZoomIn } from 'react-native-reanimated';
import { fonts, IconCheck, makeStyles, radius, Touchable, useMotion } from '../../ui';
import type { Burst } from './use-file-actions';

const SPRINGS_IN = ZoomIn.springify().damping(14);
const FADES_IN = FadeIn.duration(120);
const FADES_OUT = FadeOut.duration(220);

interface SavedBurstProps {
  readonly burst: Burst | null;
  readonly onDismiss: () => void;
}

/** Says over the whole view what came of an action. */
export function SavedBurst({ burst, onDismiss }: SavedBurstProps) {
  const styles = useStyles();
  const motion = useMotion();
  return (
    <View pointerEvents="box-none" style={styles.place}>
      {burst && (
        <Animated.View key={burst.key} entering={motion ? SPRINGS_IN : FADES_IN} exiting={FADES_OUT}>
          <Card burst={burst} onDismiss={onDismiss} />
        </Animated.View>
      )}
    </View>
  );
}

function Card({ burst: { ok, title, detail }, onDismiss }: { readonly burst: Burst; readonly onDismiss: () => void }) {
  const styles = useStyles();
  return (
    <Touchable
      role="alert"
      aria-label={detail === null ? title : `${title}. ${detail}`}
      onPress={onDismiss}
      style={styles.card}
    >
      <View style={[styles.mark, !ok && styles.failed]}>
        {ok ? <IconCheck size={26} color="#ffffff" strokeWidth={3} /> : <Text style={styles.exclamation}>!</Text>}
      </View>
      <Text style={styles.title}>{title}</Text>
      {detail !== null && (
        <Text numberOfLines={2} style={styles.detail}>
          {detail}
        </Text>
      )}
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, stateColors, shadowLg, type }) => ({
  place: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center', padding: 24 },
  card: {
    alignItems: 'center',
    gap: 8,
    minWidth: 200,
    maxWidth: 320,
    padding: 22,
    borderRadius: radius.sheet,
    backgroundColor: colors.surfaceRaised,
    ...shadowLg,
  },
  mark: {
    width: 52,
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: stateColors.delivered,
  },
  failed: { backgroundColor: stateColors.failed },
  exclamation: { fontFamily: fonts.heading, fontSize: 26, color: '#ffffff' },
  title: { ...type.bodyStrong, fontSize: 16, textAlign: 'center' },
  detail: { ...type.secondary, textAlign: 'center' },
}));
