import { ScrollView, Text, View } from 'react-native';
import { desktopInfo } from '../../../foundation/desktop';
import { useT } from '../../../foundation/locale/i18n-provider';
import { packageForSound } from '../../../links/sound/audio-modem';
import { LearnMore, SettingsPage, useShared, useTheme } from '../../../ui';

interface NoSoundPageProps {
  readonly title: string;
  /** What it would do. */
  readonly intro: string;
  /** Where it works. */
  readonly elsewhere: string;
  /** Its page of the documentation. */
  readonly slug: string;
}

/** Stands for a screen that has to hear the radio, where the station can't. */
export function NoSoundPage({ title, intro, elsewhere, slug }: NoSoundPageProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const missing = packageForSound();
  // Linux has a package for it. Elsewhere the station's start brings it.
  const needs = desktopInfo()?.os === 'linux' ? 'sstv.needsPackage' : 'sstv.needsInternet';
  return (
    <SettingsPage title={title}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <View style={shared.block}>
          <Text style={type.body}>{intro}</Text>
          <Text style={type.secondary}>{missing ? t(needs, { package: missing }) : elsewhere}</Text>
        </View>
        <LearnMore slug={slug} placement={slug} />
      </ScrollView>
    </SettingsPage>
  );
}
