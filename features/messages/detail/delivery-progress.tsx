/*
 * Draws a row of bars with a row of labels below, both derived from the delivery state. FILLED
 * says how many steps the state has reached, and the digipeated flag can leave a gap among them.
 */
import { Text, View } from 'react-native';
import type { DeliveryState } from '../../../storage';
import { makeStyles, useTheme } from '../../../ui';
import { FILLED, pipColor, stepsOf } from '../../delivery/delivery-pips';

const STEPS = ['QUEUED', 'DIGIPEATED', 'ACK —', 'DELIVERED'];
/**
 * Labels and bars share the width equally, so they line up only if this list is as long as what
 * stepsOf gives for unnumbered messages.
 */
const UNNUMBERED_STEPS = ['SENT', 'DIGIPEATED'];
/**
 * An index into both label lists, so this step has to keep the second place in each.
 */
const DIGIPEATED = 1;

interface DeliveryProgressProps {
  readonly state: DeliveryState;
  /** A message may arrive without, over the internet or straight from radio to radio. */
  readonly digipeated: boolean;
  readonly unnumbered?: boolean;
}

/** How far a message has come, as the head of its page. */
export function DeliveryProgress({ state, digipeated, unnumbered = false }: DeliveryProgressProps) {
  const styles = useStyles();
  const { stateColors } = useTheme();
  const color = pipColor(state, stateColors);
  const filled = FILLED[state];
  // With filled at 3 and no digipeater, steps 0 and 2 are done and step 1 stays empty.
  const isDone = (step: number) => step < filled && (step !== DIGIPEATED || digipeated);
  // A miss outlines the whole row in the state's colour, while only the steps done are filled.
  const missed = state === 'failed' || state === 'rejected';
  return (
    <View style={styles.progress}>
      <View style={styles.steps} aria-hidden>
        {stepsOf(unnumbered).map((step) => (
          <View
            key={step}
            style={[
              styles.segment,
              (missed || isDone(step)) && { borderColor: color },
              isDone(step) && { backgroundColor: color },
            ]}
          />
        ))}
      </View>
      <View style={styles.steps}>
        {(unnumbered ? UNNUMBERED_STEPS : STEPS).map((label, step) => (
          <Text key={label} numberOfLines={1} style={[styles.label, step === filled - 1 && { color }]}>
            {label}
          </Text>
        ))}
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  progress: { gap: 6 },
  steps: { flexDirection: 'row', gap: 4 },
  segment: { flex: 1, height: 8, borderRadius: 2, borderWidth: 1, borderColor: colors.neutral400 },
  label: { ...type.dataStrong, flex: 1, fontSize: 9, letterSpacing: 0.3 },
}));
