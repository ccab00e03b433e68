/*
 * Shows the outcome of an action as a card in the middle of the view, and lets it fade after the
 * burst is taken away. The parent owns the burst and clears it through onDismiss; the component
 * keeps a copy of the last one, since the fading card still needs its text when the prop is
 * already null.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { AppearingView } from '../../native/appearing-view';
import { FadingView } from '../../native/fading-view';
import { fonts, IconCheck, makeStyles, radius, Touchable, useMotion } from '../../ui';
import type { Burst } from './use-file-actions';

interface SavedBurstProps {
  readonly burst: Burst | null;
  readonly onDismiss: () => void;
}

/** Says over the whole view what came of an action. */
export function SavedBurst({ burst, onDismiss }: SavedBurstProps) {
  const styles = useStyles();
  const motion = useMotion();
  // Once it is gone, it still fades.
  const [last, setLast] = useState(burst);
  // Setting state while rendering makes React render again at once, so the copy is never a burst
  // behind. The comparison stops this from repeating without end.
  if (burst && burst !== last) setLast(burst);
  // The outer view lets touches through beside the card. The key gives each new burst a fresh
  // card, so its entrance plays again even when one replaces another.
  return (
    <View pointerEvents="box-none" style={styles.place}>
      {burst && (
        <AppearingView key={burst.key} springs={motion} durationMs={motion ? 680 : 120}>
          <Touchable
            role="alert"
            aria-label={burst.detail === null ? burst.title : `${burst.title}. ${burst.detail}`}
            onPress={onDismiss}
            style={styles.card}
          >
            <Outcome burst={burst} />
          </Touchable>
        </AppearingView>
      )}
      {!burst && last && (
        <FadingView holdMs={0} fadeMs={220} style={styles.card}>
          <Outcome burst={last} />
        </FadingView>
      )}
    </View>
  );
}

/**
 * Drawn by both the appearing and the fading card, so that the two look the same when one takes
 * over from the other.
 */
function Outcome({ burst: { ok, title, detail } }: { readonly burst: Burst }) {
  const styles = useStyles();
  return (
    <>
      <View style={[styles.mark, !ok && styles.failed]}>
        {ok ? <IconCheck size={26} color="#ffffff" strokeWidth={3} /> : <Text style={styles.exclamation}>!</Text>}
      </View>
      <Text style={styles.title}>{title}</Text>
      {detail !== null && (
        <Text numberOfLines={2} style={styles.detail}>
          {detail}
        </Text>
      )}
    </>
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
