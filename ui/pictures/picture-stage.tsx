/*
 * Sets the black surround in which one picture is shown. PictureStage lays its children under a
 * floating close button that goes back, and StageSpinner and StageNote are fillers for the same
 * place while there is no picture to show. Both fill the stage and centre what they hold, so one
 * can take the other's place without anything shifting.
 */
import { StatusBar } from 'expo-status-bar';
import type { ReactNode } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '../../foundation/locale/i18n-provider';
import { goBack } from '../back-button';
import { IconX } from '../icons';
import { useFullBleed } from '../navigation/frame';
import { makeStyles, radius } from '../theme';
import { Touchable } from '../touchable';

/** A black screen for one picture, with the button that leaves it. */
export function PictureStage({ children }: { readonly children?: ReactNode }) {
  const styles = useStyles();
  const t = useT();
  const insets = useSafeAreaInsets();
  useFullBleed();
  // The button comes after the children, so it is drawn over them and gets the touches there. The
  // insets are added to its distances: with 44 at the top it sits 54 down.
  return (
    <View style={styles.stage}>
      <StatusBar style="light" />
      {children}
      <Touchable
        role="button"
        aria-label={t('common.close')}
        scaleTo={0.9}
        onPress={goBack}
        style={[styles.close, { top: insets.top + 10, right: insets.right + 12 }]}
      >
        <IconX size={20} color="#ffffff" strokeWidth={2.4} />
      </Touchable>
    </View>
  );
}

/** While the picture is on its way. */
export function StageSpinner({ label }: { readonly label?: string }) {
  const styles = useStyles();
  return <ActivityIndicator color="#ffffff" aria-label={label} style={styles.centre} />;
}

/** Stands where the picture would be. */
export function StageNote({ text, onPress }: { readonly text: string; readonly onPress?: () => void }) {
  const styles = useStyles();
  const words = <Text style={styles.words}>{text}</Text>;
  // Without a handler there is no button role, so a screen reader doesn't offer a press that does
  // nothing.
  if (!onPress) return <View style={styles.centre}>{words}</View>;
  return (
    <Touchable role="button" onPress={onPress} style={styles.centre}>
      {words}
    </Touchable>
  );
}

const useStyles = makeStyles(({ type }) => ({
  stage: { flex: 1, backgroundColor: '#000000' },
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  words: { ...type.body, color: '#ffffff', textAlign: 'center' },
  close: {
    position: 'absolute',
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
}));
