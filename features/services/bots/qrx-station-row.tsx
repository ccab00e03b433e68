/*
 * Draws one row with a callsign, a text and its age, and opens the conversation with that callsign
 * when pressed. It serves both the messages read earlier and the notes about stored ones, so the
 * caller chooses the text and how many lines it may take. The row keeps nothing itself.
 */
import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { conversationRoute } from '../../../messaging/thread-routes';
import { Callsign, makeStyles, Touchable, useNow, useTheme } from '../../../ui';

interface QrxStationRowProps {
  readonly callsign: string;
  readonly text: string;
  readonly lines: number;
  /**
   * The time of the message in milliseconds, from which the age is told.
   */
  readonly at: number;
}

/** A message that QRX has or had, with the way to the conversation that it belongs to. */
export function QrxStationRow({ callsign, text, lines, at }: QrxStationRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const now = useNow(true);
  // The route depends on this setting as well as on the callsign, so it is read here and not left
  // to the caller.
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  return (
    <Touchable
      role="link"
      accessibilityHint={t('qrx.readEarlier.openHint')}
      wash
      scaleTo={1}
      style={styles.row}
      onPress={() => router.push(conversationRoute(callsign, groupSsids))}
    >
      <View style={styles.texts}>
        <Callsign value={callsign} />
        <Text numberOfLines={lines} style={type.secondary}>
          {text}
        </Text>
      </View>
      <Text style={type.caption}>{relativeAgePhrase(at, now)}</Text>
    </Touchable>
  );
}

/**
 * The texts take the width that the age leaves over; minWidth 0 lets them be cut instead of
 * pushing it out.
 */
const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 11 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
}));
