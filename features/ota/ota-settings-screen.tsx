/*
 * Draws the settings page for the default texts of an op and for where the host list comes from.
 * The page reads the sample values once and hands them to the message fields and the saved
 * messages editor, so that their previews rest on the same values. Each message field keeps its
 * text in its own state and saves it to the engine's config through one change function, which the
 * cursor hook is given as well. The source group keeps no state and shows the config directly.
 */
import { useState } from 'react';
import { ScrollView, TextInput } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { HAS_BACK_END } from '../../foundation/build-settings';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../foundation/reports/analytics';
import {
  ChoiceRow,
  endEditing,
  ForumLink,
  GroupBody,
  LearnMore,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  useShared,
} from '../../ui';
import { onOrOff } from '../settings/save-setting';
import { OtaFillInChips } from './texts/fill-in-chips';
import { fillInsUsed, type OtaFillValues } from './texts/fill-ins';
import { OtaFilledPreview } from './texts/filled-preview';
import { OTA_MESSAGE_LIMIT, OTA_SAVED_TEXT_LENGTH } from './texts/saved-messages';
import { OtaSavedMessagesEditor } from './texts/saved-messages-editor';
import { useFillInCursor } from './texts/use-fill-in-cursor';
import { useOtaSampleValues } from './texts/use-sample-values';

/** What is usually said on the air, and where the list of hosts comes from. */
export function OtaSettingsScreen() {
  const shared = useShared();
  const t = useT();
  const samples = useOtaSampleValues();
  return (
    <SettingsPage title={t('settings.section.ota')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        {DEFAULT_MESSAGES.map((message) => (
          <DefaultMessageField key={message.kind} {...message} samples={samples} />
        ))}
        <OtaSavedMessagesEditor samples={samples} />
        {HAS_BACK_END && <HostSourceGroup />}
        <LearnMore slug="quorvik" placement="settings-ota" />
        <ForumLink place="ota" />
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * One field's wiring. `kind` is built into the translation keys and also picks the length limit,
 * the chips and the preview, so a new kind needs its title, its Note and Placeholder texts and its
 * own entry in `OTA_MESSAGE_LIMIT`.
 */
interface DefaultMessageFieldProps {
  readonly kind: 'qsl' | 'host' | 'chase';
  readonly setting: 'otaQslMessage' | 'otaHostComment' | 'otaChaseMessage';
  /**
   * Goes to the analytics alone, without the text that was typed.
   */
  readonly reportedAs: string;
  readonly samples: OtaFillValues;
}

/**
 * The order here is the order on the page. `samples` is left out because it comes from a hook and
 * exists only while the screen renders.
 */
const DEFAULT_MESSAGES: readonly Omit<DefaultMessageFieldProps, 'samples'>[] = [
  { kind: 'qsl', setting: 'otaQslMessage', reportedAs: 'ota_qsl_message' },
  { kind: 'host', setting: 'otaHostComment', reportedAs: 'ota_host_comment' },
  { kind: 'chase', setting: 'otaChaseMessage', reportedAs: 'ota_chase_message' },
];

/** A text that stands in its field before anything is typed there. */
function DefaultMessageField({ kind, setting, reportedAs, samples }: DefaultMessageFieldProps) {
  const shared = useShared();
  const t = useT();
  const stored = useEngineValue(({ config }) => config[setting]);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // The stored text counts for the first render only. From then on the field follows its own
  // state, so typing doesn't wait for the config to come round.
  const [text, setText] = useState(stored);
  // `change` is a function declaration further down; hoisting lets it be passed here already.
  const cursor = useFillInCursor(text, change);
  const title = t(`settings.ota.${kind}`);
  // Kept out of `change`, so that a typed letter isn't reported by itself. A chip reports only
  // when `insert` answers with something truthy.
  const report = () => trackSettingChanged(reportedAs);

  // The state is set first and the save is not awaited, so the field shows the new text whatever
  // becomes of the save.
  function change(next: string) {
    setText(next);
    detached(`settings.${setting}`, updateConfig({ [setting]: next }));
  }

  // The length limit is worked out anew from the text at each render. For the confirm message,
  // "Thx" allows 45 characters, while "Thx {distance}" allows 120.
  return (
    <SettingsGroup title={title} detail={t(`settings.ota.${kind}Note`)}>
      <GroupBody>
        <TextInput
          value={text}
          selection={cursor.selection}
          onSelectionChange={cursor.onSelectionChange}
          onChangeText={cursor.onChangeText}
          // A fill-in is longer as a word than what it stands for.
          maxLength={fillInsUsed(text).length === 0 ? OTA_MESSAGE_LIMIT[kind] : OTA_SAVED_TEXT_LENGTH}
          placeholder={t(`settings.ota.${kind}Placeholder`)}
          autoCorrect={false}
          aria-label={title}
          style={shared.input}
          {...endEditing(report)}
        />
        <OtaFillInChips kind={kind} onInsert={(word) => cursor.insert(word) && report()} />
        <OtaFilledPreview kind={kind} text={text} values={samples} />
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * Shown only where `HAS_BACK_END` is set. Both rows take their value from the config, so a choice
 * appears once the config has changed.
 */
function HostSourceGroup() {
  const t = useT();
  const source = useEngineValue(({ config }) => config.otaSource);
  const fallback = useEngineValue(({ config }) => config.otaSourceFallback);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  // Unlike the messages, the chosen value itself is reported, as it is one of two fixed words.
  function choose(otaSource: 'internet' | 'aprs') {
    detached('settings.otaSource', updateConfig({ otaSource }));
    trackSettingChanged('ota_host_source', otaSource);
  }

  function allowFallback(otaSourceFallback: boolean) {
    detached('settings.otaSourceFallback', updateConfig({ otaSourceFallback }));
    trackSettingChanged('ota_source_fallback', onOrOff(otaSourceFallback));
  }

  // The detail under the choice treats whatever isn't 'aprs' as the internet.
  return (
    <SettingsGroup title={t('settings.ota.hostSource')} detail={t('settings.ota.source.note')}>
      <ChoiceRow
        title={t('settings.ota.source.row')}
        detail={t(
          source === 'aprs' ? 'settings.ota.hostSource.aprs.detail' : 'settings.ota.hostSource.internet.detail',
        )}
        value={source}
        options={[
          {
            value: 'internet',
            label: t('settings.ota.hostSource.internet'),
            a11y: t('settings.ota.hostSource.internetA11y'),
          },
          { value: 'aprs', label: t('settings.ota.hostSource.aprs'), a11y: t('settings.ota.hostSource.aprsA11y') },
        ]}
        onChange={choose}
      />
      <ToggleRow
        title={t('settings.ota.sourceFallback')}
        detail={t(fallback ? 'settings.ota.source.fallbackOn' : 'settings.ota.sourceFallback.off')}
        value={fallback}
        onChange={allowFallback}
      />
    </SettingsGroup>
  );
}
