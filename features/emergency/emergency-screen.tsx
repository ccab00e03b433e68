/*
 * Switches one page between preparing an emergency and showing an active one, led by the flag in
 * the engine's configuration. The typed message and the scroll position are held here, above both
 * faces, so the arming part can come and go without losing the text. The header turns red with the
 * alarm, and the end of a call is announced to screen readers.
 */
import { useRef, useState } from 'react';
import { KeyboardAvoidingView, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { BackButton, goBack, makeStyles, motionOn, useAnnounce, useShared, useTheme } from '../../ui';
import { allClearWaits } from '../beacon/unheard-emergency';
import { EmergencyActive } from './emergency-active';
import { EmergencyArming } from './emergency-arming';

/** Where the station starts to call for help, and where it stops. */
export function EmergencyScreen() {
  const shared = useShared();
  const active = useEngineValue(({ config }) => config.emergencyActive);
  const stored = useEngineValue(({ config }) => config.emergencyText);
  // The stored text only fills the field at first; a later change of the configuration doesn't
  // overwrite what is being typed.
  const [message, setMessage] = useState(stored);
  const page = useRef<ScrollView>(null);
  useEndAloud(active);
  return (
    <View style={shared.screen}>
      <Header alarm={active} />
      <KeyboardAvoidingView behavior="padding" style={shared.list}>
        <ScrollView
          ref={page}
          style={shared.list}
          contentContainerStyle={shared.listContent}
          keyboardShouldPersistTaps="handled"
        >
          {active ? (
            <EmergencyActive />
          ) : (
            <>
              <AllClearWaits />
              <EmergencyArming
                message={message}
                onChangeMessage={setMessage}
                onReady={() => page.current?.scrollToEnd({ animated: motionOn() })}
              />
            </>
          )}
        </ScrollView>
      </KeyboardAvoidingView>
    </View>
  );
}

/** The red that goes is all that tells of the end on screen. */
function useEndAloud(active: boolean): void {
  const t = useT();
  const [wasActive, setWasActive] = useState(active);
  // Set during the render, which React allows for a component's own state; the condition keeps it
  // from looping. It is never reset, so a page opened at rest announces nothing, while one that
  // has seen an emergency announces each end.
  if (active && !wasActive) setWasActive(true);
  useAnnounce(wasActive && !active ? `${t('radio.emergencyBeacon')}: ${t('radio.emergencyBeacon.off')}` : null);
}

/** Whoever has stood down without a link is told that others don't know it yet. */
function AllClearWaits() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // The hook runs on every render, and only its result decides whether anything is drawn.
  if (!useEngineValue(allClearWaits)) return null;
  return (
    <View role="alert" style={shared.errorBlock}>
      <Text style={shared.errorText}>{t('emergencyBanner.allClearWaits')}</Text>
      <Text style={type.caption}>{t('emergency.allClearWaits')}</Text>
    </View>
  );
}

function Header({ alarm }: { readonly alarm: boolean }) {
  const shared = useShared();
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  const insets = useSafeAreaInsets();
  const color = alarm ? colors.bg : colors.text;
  // The inset is padding inside the coloured view, so the red reaches up behind the status bar.
  return (
    <View style={[{ paddingTop: insets.top }, alarm && styles.alarm]}>
      <View style={shared.pageHeader}>
        <BackButton onPress={goBack} color={color} />
        <Text role="heading" aria-level={1} style={[type.navTitle, shared.rowText, { color }]}>
          {t('emergency.title')}
        </Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  alarm: { marginBottom: 12, backgroundColor: stateColors.failed },
}));
