import { useEffect } from 'react';
import { KeyboardAvoidingView, ScrollView } from 'react-native';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { IconCw, IconSettings, SettingsPage, Touchable, useShared, useTheme } from '../../ui';
import { useAttendance, useScreenHeldOn } from '../radio/attendance';
import { NoSoundPage } from '../radio/no-sound-page';
import { LogSection } from './log-section';
import { ReceivingSection } from './receiving-section';
import { SendingSection } from './sending-section';
import { useCw } from './use-cw';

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
  const open = useAttendance(cw.attend, 'cw.leave');
  useEffect(() => detached('cw.log', cw.loadCwLog()), [cw]);
  useScreenHeldOn('cw', listening);
  const pages = [
    { label: t('cw.chart.title'), address: '/cw-chart', Icon: IconCw },
    { label: t('cw.settings.title'), address: '/cw-settings', Icon: IconSettings },
  ] as const;
  return (
    <SettingsPage
      title={t('cw.title')}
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
        <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
          <ReceivingSection />
          <LogSection />
          <SendingSection />
        </ScrollView>
      </KeyboardAvoidingView>
    </SettingsPage>
  );
}
