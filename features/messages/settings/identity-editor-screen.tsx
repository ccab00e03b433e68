/*
 * Edits another callsign of the station, or enters a new one. The route's id decides which: a
 * listed callsign is first looked up in the config, while a new one gets an empty editor. The
 * editor only draws; the text, the problem, the switches and the saving belong to the edit hook,
 * which saves as the user goes, so there is no save button. Leaving the callsign field commits it,
 * and the switches and the remove button act on the callsign committed last.
 */
import { Redirect, router, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { KeyboardAvoidingView, ScrollView, Text, TextInput, View } from 'react-native';
import { MAX_EXTRA_IDENTITIES } from '../../../config/identities';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  capitals,
  endEditing,
  FieldHeading,
  GroupBody,
  keepEditing,
  makeStyles,
  NothingToSet,
  routeParam,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  Touchable,
  useShared,
  useTheme,
} from '../../../ui';
import { PRIMARY_BEACON_ID } from '../../beacon/beacon-profile';
import { useIdentityEdit } from './identity-edit';

/**
 * The id in the route that asks for an empty editor; an empty id does the same.
 */
const NEW = 'new';
const DOCS = 'other-callsigns';

/** Another callsign that the station answers to: a new one, or one of the list. */
export function IdentityEditorScreen() {
  // Kept as the route gives it. The lookup compares it exactly with the stored callsigns.
  const id = routeParam(useLocalSearchParams().id);
  // As after a reload: what had been typed is on the list by now.
  const [isFirst] = useState(() => !router.canGoBack());
  // The key makes a fresh editor when the route moves to another callsign. The edit hook takes its
  // starting text from the first render only, so without the key the former callsign would stay in
  // the field.
  if (id !== NEW && id !== '') return <ListedIdentity key={id} callsign={id} />;
  // With no page to go back to, a new entry isn't begun; the user is led to the primary beacon's
  // page instead. The answer was taken at the first render and kept, so later navigation can't
  // swap the editor for the redirect.
  return isFirst ? <Redirect href={`/radio/beacon/${PRIMARY_BEACON_ID}`} /> : <IdentityEditor callsign={null} />;
}

function ListedIdentity({ callsign }: { readonly callsign: string }) {
  const t = useT();
  // Goes by the callsign in the route, which a rename doesn't alter. After "N0CALL-5" is renamed
  // to "N0CALL-7" this turns false though the identity is still there.
  const isListed = useEngineValue(({ config }) => config.extraIdentities.some((entry) => entry.callsign === callsign));
  // One that is renamed or removed here stays in sight.
  const [wasListed, setWasListed] = useState(isListed);
  // Setting state while rendering makes React render again at once, and the second condition ends
  // that after one turn. It serves an entry that appears in the config only after the screen has
  // opened. The state never goes back to false, which keeps the editor and its edit hook mounted
  // through a rename or a removal.
  if (isListed && !wasListed) setWasListed(true);
  if (wasListed) return <IdentityEditor callsign={callsign} />;
  return (
    <SettingsPage title={t('identities.title')}>
      <NothingToSet why={t('identities.gone')} />
    </SettingsPage>
  );
}

/**
 * Null stands for a new identity. In that case the switches hold their choices in the hook until a
 * callsign has been committed, and are stored along with it.
 */
function IdentityEditor({ callsign }: { readonly callsign: string | null }) {
  const shared = useShared();
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  // The switch values are those of the stored identity once there is one, so they show the config
  // and not just the last press.
  const { text, problem, ack, merge, type, commit, choose, remove } = useIdentityEdit(callsign);
  return (
    <SettingsPage title={t('identities.title')}>
      <KeyboardAvoidingView behavior="padding" style={shared.list}>
        <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
          <SettingsGroup>
            <GroupBody>
              <FieldHeading
                label={t('identities.callsign')}
                info={{ placement: 'identities.callsign', docs: DOCS, text: t('identities.callsign.info') }}
              />
              <TextInput
                value={text}
                {...capitals(type)}
                {...endEditing(commit)}
                placeholder="N0CALL-10"
                placeholderTextColor={colors.neutral600}
                aria-label={t('identities.callsign')}
                autoCorrect={false}
                style={shared.input}
              />
            </GroupBody>
          </SettingsGroup>
          {problem && (
            <View role="alert" style={shared.errorBlock}>
              <Text style={shared.errorText}>{t(`identities.problem.${problem}`, { max: MAX_EXTRA_IDENTITIES })}</Text>
            </View>
          )}
          <View {...keepEditing}>
            <SettingsGroup>
              <ToggleRow
                title={t('identities.ack')}
                detail={t('identities.ack.detail')}
                info={{ placement: 'identities.ack', docs: DOCS, text: t('identities.ack.info') }}
                value={ack}
                onChange={(on) => choose({ ack: on })}
              />
              <ToggleRow
                title={t('identities.merge')}
                detail={t('identities.merge.detail')}
                info={{ placement: 'identities.merge', docs: DOCS, text: t('identities.merge.info') }}
                value={merge}
                onChange={(on) => choose({ merge: on })}
              />
            </SettingsGroup>
            <Touchable role="button" onPress={remove} style={[shared.wideButton, styles.remove]}>
              <Text style={[shared.wideButtonText, styles.removeText]}>{t('identities.remove')}</Text>
            </Touchable>
          </View>
        </ScrollView>
      </KeyboardAvoidingView>
    </SettingsPage>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  remove: { marginHorizontal: 14, marginTop: 14, borderColor: stateColors.failed },
  removeText: { color: stateColors.failed },
}));
