/*
 * Lists the system's language and then each language the app has, as one radio group. The row that
 * equals the saved setting is checked, and a press saves that row's value at once. The caption of
 * the first row uses the same message as the list of all settings, so both word it alike.
 */
import { Fragment } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { HAS_BACK_END } from '../../foundation/build-settings';
import { useT } from '../../foundation/locale/i18n-provider';
import { deviceLanguage, LANGUAGE_CODES, LANGUAGE_NAMES, languageName } from '../../foundation/locale/language';
import { IconCheck, onComputer, SettingsGroup, SettingsPage, Touchable, useShared, useTheme } from '../../ui';
import { useSaveSetting } from './save-setting';
import { followedLanguage } from './settings-list';

/** The language of the app's own words. */
export function LanguageScreen() {
  const shared = useShared();
  const t = useT();
  const save = useSaveSetting();
  // Holds 'system' or a language code. Under 'system' only the first row is checked, even if the
  // device's language has a row of its own further down.
  const chosen = useEngineValue(({ config }) => config.language);
  return (
    <SettingsPage title={t('settings.language.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <SettingsGroup detail={t(HAS_BACK_END ? 'settings.language.note' : 'settings.language.note.alone')}>
          <View role="radiogroup" aria-label={t('settings.language.title')}>
            <LanguageRow
              title={t('settings.language.system')}
              caption={t(followedLanguage(onComputer()), { language: languageName(deviceLanguage()) })}
              label={t('settings.language.systemA11y')}
              chosen={chosen === 'system'}
              onPress={() => save('language', 'system')}
            />
            {LANGUAGE_CODES.map((code) => {
              // The language's own name is the title, so that its speakers find it whatever the
              // app speaks now. The English name serves as caption and as spoken label. The key
              // sits on the Fragment because that is the outermost element of each item, and the
              // divider comes before the row, so none trails after the last.
              const { native, english } = LANGUAGE_NAMES[code];
              return (
                <Fragment key={code}>
                  <View style={shared.groupDivider} />
                  <LanguageRow
                    title={native}
                    caption={english}
                    label={english}
                    chosen={chosen === code}
                    onPress={() => save('language', code)}
                  />
                </Fragment>
              );
            })}
          </View>
        </SettingsGroup>
      </ScrollView>
    </SettingsPage>
  );
}

interface LanguageRowProps {
  readonly title: string;
  readonly caption: string;
  /** For screen readers, which read another language's name badly. */
  readonly label: string;
  /**
   * Drives both the tick and aria-checked. The tick has no words, so a screen reader learns the
   * choice from the attribute.
   */
  readonly chosen: boolean;
  readonly onPress: () => void;
}

/**
 * The label takes the place of both visible texts for a screen reader. Callers therefore have to
 * put into it whatever should be heard.
 */
function LanguageRow({ title, caption, label, chosen, onPress }: LanguageRowProps) {
  const shared = useShared();
  const { colors, type } = useTheme();
  return (
    <Touchable
      role="radio"
      aria-checked={chosen}
      aria-label={label}
      scaleTo={1}
      onPress={onPress}
      wash
      style={shared.groupRow}
    >
      <View style={shared.rowText}>
        <Text style={type.bodyStrong}>{title}</Text>
        <Text style={type.caption}>{caption}</Text>
      </View>
      {chosen && <IconCheck size={16} color={colors.brand500} />}
    </Touchable>
  );
}
