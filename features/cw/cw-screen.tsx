/*
 * Shows the Morse page where the station has Morse code, and an explaining page elsewhere. The
 * work is split in two components, so that the attendance, the loading of the log and the held-on
 * screen belong to the page that can use them. In a wide window the log gets a column of its own,
 * otherwise it sits between receiving and sending.
 */
import { KeyboardAvoidingView, ScrollView, useWindowDimensions, View } from 'react-native';
import { useAsked, useStation } from '../../engine/use-station';
import { useT } from '../../foundation/locale/i18n-provider';
import { IconCw, IconSettings, SettingsPage, Touchable, useShared, useTheme } from '../../ui';
import { useAttendance, useScreenHeldOn } from '../radio/sound/attendance';
import { NoSoundPage } from '../radio/sound/no-sound-page';
import { LogSection } from './log-section';
import { ReceivingSection } from './receiving-section';
import { SendingSection } from './sending-section';
import { useCw } from './use-cw';

/** In such a window the log stands beside what is typed. */
const COLUMNS_FROM = 1200;
/**
 * The log's height in a narrow window, and its least height in a wide one.
 */
const LOG_HEIGHT = 200;
/** What a wide window has above and below the log. */
const AROUND_LOG = 210;

/** Reads Morse code off the air, and sends what is typed. */
export function CwScreen() {
  const t = useT();
  if (useCw().available) return <Cw />;
  return <NoSoundPage title={t('cw.title')} intro={t('cw.intro')} elsewhere={t('cw.androidOnly')} slug="cw" />;
}

function Cw() {
  const shared = useShared();
  const { colors } = useTheme();
  const t = useT();
  const { cw } = useStation();
  const { listening } = useCw();
  // The height counts only in a wide window: 1000 gives the log 790, while 400 would leave 190 and
  // is lifted to 200.
  const { width, height } = useWindowDimensions();
  // Crossing this width moves the log to another place in the tree, so React mounts it anew and
  // its local state starts over.
  const isWide = width >= COLUMNS_FROM;
  // Pages are opened through the attendance, so that moving on to the chart or the settings
  // doesn't count as leaving and the listening goes on.
  const open = useAttendance(cw.attend, 'cw.leave');
  useAsked('cw.log', cw.loadCwLog);
  useScreenHeldOn('cw', listening);
  const pages = [
    { label: t('cw.chart.title'), address: '/cw-chart', Icon: IconCw },
    { label: t('cw.settings.title'), address: '/cw-settings', Icon: IconSettings },
  ] as const;
  return (
    <SettingsPage
      title={t('cw.title')}
      wide={isWide}
      right={pages.map(({ label, address, Icon }) => (
        <Touchable
          key={address}
          role="link"
          aria-label={label}
          hitSlop={10}
          scaleTo={0.9}
          onPress={() => open(address)}
        >
          <Icon size={22} color={colors.neutral700} />
        </Touchable>
      ))}
    >
      <KeyboardAvoidingView behavior="padding" style={shared.list}>
        <ScrollView
          style={shared.list}
          contentContainerStyle={[shared.listContent, isWide && styles.columns]}
          keyboardShouldPersistTaps="handled"
        >
          <View style={isWide && styles.column}>
            <ReceivingSection />
            {!isWide && <LogSection height={LOG_HEIGHT} />}
            <SendingSection isFarDown={!isWide} />
          </View>
          {isWide && (
            <View style={styles.column}>
              <LogSection height={Math.max(LOG_HEIGHT, height - AROUND_LOG)} />
            </View>
          )}
        </ScrollView>
      </KeyboardAvoidingView>
    </SettingsPage>
  );
}

/**
 * `minWidth: 0` lets a column shrink below the width of its content, so that both keep equal
 * shares.
 */
const styles = {
  columns: { maxWidth: '100%', flexDirection: 'row' },
  column: { flex: 1, minWidth: 0 },
} as const;
