/*
 * A settings page for the database of device names: its state and an update button, a switch for
 * automatic updates, and the address it comes from. The address lives in the page's own state, and
 * each edit also goes to the engine's config. Database gets the address as it stands in the field
 * and saves it before it asks for an update, so the two can't run in the wrong order. The switch
 * has no state of its own and shows what the config says.
 */
import { useState } from 'react';
import { ScrollView, Text, TextInput } from 'react-native';
import { DEFAULT_DEVICE_ID_URL } from '../../config/app-config';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { relativeAgePhrase } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../foundation/reports/analytics';
import {
  GroupBody,
  MarkedText,
  makeStyles,
  SettingsGroup,
  SettingsPage,
  SmallButton,
  ToggleRow,
  useNow,
  useShared,
  useTheme,
} from '../../ui';

/** The database that names the devices behind packets, and where it comes from. */
export function DeviceIdsScreen() {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const autoUpdate = useEngineValue(({ config }) => config.deviceIdAutoUpdate);
  // useState takes the config's address on the first render alone. Later changes to the config
  // don't reach the field, so a slow save can't overwrite what is being typed.
  const [url, setUrl] = useState(useEngineValue(({ config }) => config.deviceIdUrl));

  // Serves both typing and the restore button. The field changes at once, while the saving runs on
  // without being waited for.
  function changeUrl(deviceIdUrl: string) {
    setUrl(deviceIdUrl);
    detached('deviceIds.url', updateConfig({ deviceIdUrl }));
  }

  // Nothing is set locally, so the switch moves when the config has changed, not when it is
  // touched.
  function changeAutoUpdate(deviceIdAutoUpdate: boolean) {
    trackSettingChanged('device_id_auto_update', deviceIdAutoUpdate ? 'on' : 'off');
    detached('deviceIds.autoUpdate', updateConfig({ deviceIdAutoUpdate }));
  }

  // Compared without the spaces around it, so that one pasted along doesn't bring up the restore
  // button. What is stored stays as typed.
  const isOfficial = url.trim() === '' || url.trim() === DEFAULT_DEVICE_ID_URL;
  // With taps "handled", a button works on the first touch while the keyboard is open; otherwise
  // that touch would just close the keyboard.
  return (
    <SettingsPage title={t('deviceIds.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <SettingsGroup>
          <Database url={url} />
          <ToggleRow
            title={t('deviceIds.autoUpdate')}
            detail={t('deviceIds.autoUpdate.detail')}
            value={autoUpdate}
            onChange={changeAutoUpdate}
          />
        </SettingsGroup>
        <SettingsGroup title={t('deviceIds.source')}>
          <GroupBody>
            <MarkedText style={type.caption}>{t('deviceIds.source.note')}</MarkedText>
            <TextInput
              value={url}
              onChangeText={changeUrl}
              placeholder={DEFAULT_DEVICE_ID_URL}
              aria-label={t('deviceIds.source')}
              inputMode="url"
              autoCapitalize="none"
              autoCorrect={false}
              style={shared.input}
            />
            {!isOfficial && (
              <SmallButton ownLine label={t('deviceIds.restore')} onPress={() => changeUrl(DEFAULT_DEVICE_ID_URL)} />
            )}
          </GroupBody>
        </SettingsGroup>
        <Text style={styles.attribution}>{t('deviceIds.attribution')}</Text>
      </ScrollView>
    </SettingsPage>
  );
}

/** What is there, and the way to something newer from the given address. */
function Database({ url }: { readonly url: string }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const now = useNow(true);
  const status = useEngineValue((engine) => engine.deviceIds);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const updateDeviceIds = useEngineValue((engine) => engine.updateDeviceIds);
  // Set from the press until the end of update(), which includes the time in which the address is
  // still being saved.
  const [busy, setBusy] = useState(false);
  // The message of the last update started here, or null if there was none.
  const [problem, setProblem] = useState<string | null>(null);
  const { entryCount, fetchedAt, generatedAt } = status;
  // Either is enough to disable the button: its own run, or one that the engine reports and that
  // may have been started elsewhere.
  const updating = busy || status.updating;

  // An error thrown in here isn't turned into a message; it goes on to detached, which was given
  // the promise. The finally makes sure that the button comes back even then.
  async function update() {
    setBusy(true);
    setProblem(null);
    try {
      // Has to be awaited first: updateDeviceIds is given no address, so the one in the field must
      // be in the config before it starts.
      await updateConfig({ deviceIdUrl: url });
      // Resolves to a text to show, or to null, which leaves the alert out.
      setProblem(await updateDeviceIds());
    } finally {
      setBusy(false);
    }
  }

  // Null means that nothing was ever fetched, which needs a sentence of its own since there is no
  // age to tell.
  const age =
    fetchedAt === null
      ? t('deviceIds.neverUpdated')
      : t('deviceIds.updated', { age: relativeAgePhrase(fetchedAt, now) });
  // The first ten characters of an ISO time are year, month and day. The text is put right behind
  // the age, so any space or separator has to be part of the translation.
  const published = generatedAt === null ? '' : t('deviceIds.published', { date: generatedAt.slice(0, 10) });
  // The message of this page's own update goes before the engine's. Starting an update clears the
  // first, so an error that the engine still holds can show meanwhile.
  const shownProblem = problem ?? status.error;
  return (
    <GroupBody>
      <Text style={type.bodyStrong}>
        {entryCount === 0 ? t('deviceIds.none') : t('deviceIds.count', { count: entryCount })}
      </Text>
      <Text style={type.caption}>{age + published}</Text>
      <Text style={type.caption}>{t('deviceIds.weeklyNote')}</Text>
      <SmallButton
        ownLine
        label={t(updating ? 'deviceIds.updating' : 'deviceIds.updateNow')}
        disabled={updating}
        onPress={() => detached('deviceIds.updateNow', update())}
      />
      {shownProblem !== null && (
        <Text role="alert" style={styles.problem}>
          {shownProblem}
        </Text>
      )}
    </GroupBody>
  );
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  attribution: { ...type.caption, marginHorizontal: 20, marginTop: 8 },
  problem: { ...type.secondary, color: stateColors.failed },
}));
