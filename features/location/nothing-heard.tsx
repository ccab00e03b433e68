import { Text, View } from 'react-native';
import { useLinkStatus } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles } from '../../ui';
import { SetPositionButton, useIsPlaceUnknown } from './set-position';

/** Whether a server sends little because nobody has told it where the station is. */
export function useIsPlaceMissed(): boolean {
  const isConnected = useIsConnected();
  return useIsPlaceUnknown() && isConnected;
}

export function useIsConnected(): boolean {
  return useLinkStatus().transports.some(({ state }) => state === 'connected');
}

/** In place of a list of what was heard: why there is nothing in it so far. */
export function NothingHeard() {
  const styles = useStyles();
  const t = useT();
  const isConnected = useIsConnected();
  const isPlaceMissed = useIsPlaceMissed();
  if (!isPlaceMissed)
    return <Text style={styles.text}>{t(isConnected ? 'stations.emptySoFar' : 'stations.emptyNone')}</Text>;
  return (
    <View style={styles.missed}>
      <Text style={styles.text}>{t('place.unknown')}</Text>
      <View style={styles.button}>
        <SetPositionButton />
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  text: { ...type.body, color: colors.neutral700, paddingHorizontal: 24, paddingVertical: 20 },
  missed: { alignItems: 'flex-start', paddingBottom: 20 },
  button: { paddingHorizontal: 24 },
}));
