/*
 * Draws the page on which one beacon is edited, picked by the id in the route. The profile is read
 * from the station's configuration, and the sections get it along with a save function from a
 * shared writer, so an edit travels through the configuration and comes back as a new profile.
 * Which sections show depends on the kind and format of the beacon and on whether it is the
 * station's own. Deletion is steered from above the page, because the profile vanishes from the
 * configuration before the page has closed.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { KeyboardAvoidingView, ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  ForumLink,
  GroupBody,
  goBack,
  makeStyles,
  NothingToSet,
  routeParam,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  Touchable,
  useShared,
  useTheme,
} from '../../ui';
import { type BeaconProfile, beaconConflict, beaconProfileProblem, isPrimaryBeacon } from '../beacon/beacon-profile';
import { type BeaconWriter, useBeaconWriter } from '../beacon/beacon-writer';
import { FormatSection, MicEStatusSection, PrivacySection } from './format-sections';
import { IdentitySection } from './identity-section';
import { OnAirSection } from './on-air-section';
import { OtherCallsignsSection } from './other-callsigns-section';
import { PositionSection } from './position-section';
import { RateSection } from './rate-section';
import { PathSection, SendViaSection } from './route-sections';
import { StoredField } from './stored-field';

/** One beacon. That of the station itself is also where the station gets its callsign. */
export function BeaconEditorScreen() {
  const id = routeParam(useLocalSearchParams().id);
  // The key starts the editor afresh for another id, so that neither a remembered deletion nor
  // half-typed text passes from one beacon to the next.
  return <BeaconEditor key={id} id={id} />;
}

function BeaconEditor({ id }: { readonly id: string }) {
  const stored = useEngineValue(({ config }) => config.beacons.find((profile) => profile.id === id));
  const writer = useBeaconWriter(id);
  // A deleted beacon stays in sight until its page has gone.
  const [deleted, setDeleted] = useState<BeaconProfile>();
  // The stored profile wins. The remembered one only fills in once the configuration has lost it,
  // and without either the page says that the beacon is gone.
  const profile = stored ?? deleted;
  if (!profile) return <NoBeacon />;

  // The profile is remembered before the removal, or the page would switch to the notice of a
  // missing beacon for a moment. If the removal fails, the copy is forgotten and the error passed
  // on, and the page stays open.
  async function remove() {
    setDeleted(profile);
    try {
      await writer.remove();
    } catch (error) {
      setDeleted(undefined);
      throw error;
    }
    goBack();
  }

  return <BeaconPage profile={profile} writer={writer} onDelete={() => detached('beacon.remove', remove())} />;
}

function NoBeacon() {
  const t = useT();
  return (
    <SettingsPage title={t('beacon.title')}>
      <NothingToSet why={t('beacon.gone')} />
    </SettingsPage>
  );
}

interface BeaconPageProps {
  readonly profile: BeaconProfile;
  readonly writer: BeaconWriter;
  readonly onDelete: () => void;
}

function BeaconPage({ profile, writer, onDelete }: BeaconPageProps) {
  const shared = useShared();
  const t = useT();
  // The station's own beacon gets another title and the section for other callsigns, and a note in
  // place of the delete button.
  const isStation = isPrimaryBeacon(profile);
  // What the editing sections have in common, spread into each of them below.
  const section = { profile, save: writer.save };
  return (
    <SettingsPage title={isStation ? t('radio.identity') : profile.name}>
      <KeyboardAvoidingView behavior="padding" style={shared.list}>
        <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
          <NameAndSwitch profile={profile} writer={writer} />
          <Trouble profile={profile} />
          <IdentitySection {...section} />
          {isStation && <OtherCallsignsSection />}
          <PositionSection {...section} />
          <PrivacySection {...section} />
          {profile.kind === 'position' && <FormatSection {...section} />}
          {profile.kind === 'position' && profile.format === 'mice' && <MicEStatusSection {...section} />}
          <RateSection {...section} />
          <OnAirSection {...section} />
          <PathSection {...section} />
          <SendViaSection {...section} />
          {isStation ? <Undeletable /> : <DeleteButton onPress={onDelete} />}
          <ForumLink place="beacon" />
        </ScrollView>
      </KeyboardAvoidingView>
    </SettingsPage>
  );
}

/**
 * The station's own beacon has no name field, as its page is titled by the station's identity.
 */
function NameAndSwitch({ profile, writer }: Omit<BeaconPageProps, 'onDelete'>) {
  const t = useT();
  return (
    <SettingsGroup>
      {!isPrimaryBeacon(profile) && (
        <GroupBody>
          <StoredField
            aria-label={t('beacon.namePlaceholder')}
            stored={profile.name}
            placeholder={t('beacon.namePlaceholder')}
            onCommit={(typed) => {
              // A name can't be blanked: typing only spaces saves the former name again. The
              // returned text is what the field shows afterwards, so "  " turns back into "Car".
              const name = typed.trim() || profile.name;
              writer.save({ name });
              return name;
            }}
          />
        </GroupBody>
      )}
      <ToggleRow
        title={t('beacon.enabled')}
        detail={t('beacon.enabled.detail')}
        value={profile.enabled}
        onChange={(on) => detached('beacon.setEnabled', writer.setEnabled(on))}
      />
    </SettingsGroup>
  );
}

/** What keeps a beacon that is on from going out. */
function Trouble({ profile }: { readonly profile: BeaconProfile }) {
  const t = useT();
  // Looks at all beacons and the station's callsign, so the warning can come or go through a
  // change made to another beacon.
  const hasConflict = useEngineValue(
    ({ config }) => beaconConflict(profile, config.beacons, config.callsign) !== undefined,
  );
  // A beacon that is switched off may be incomplete without a complaint.
  const problem = profile.enabled ? beaconProfileProblem(profile) : null;
  // The live region stays in place even when it is empty, because screen readers announce what
  // changes inside a region they already know.
  return (
    <View aria-live="polite">
      {hasConflict && (
        <ErrorBlock text={t(profile.kind === 'object' ? 'beacon.conflict.object' : 'beacon.conflict.station')} />
      )}
      {problem !== null && <ErrorBlock text={problem} />}
    </View>
  );
}

function ErrorBlock({ text }: { readonly text: string }) {
  const shared = useShared();
  return (
    <View style={shared.errorBlock}>
      <Text style={shared.errorText}>{text}</Text>
    </View>
  );
}

/**
 * Stands where other beacons have their delete button and says why there is none.
 */
function Undeletable() {
  const { type } = useTheme();
  const t = useT();
  return (
    <SettingsGroup>
      <GroupBody>
        <Text style={type.caption}>{t('beacon.stationUndeletable')}</Text>
      </GroupBody>
    </SettingsGroup>
  );
}

function DeleteButton({ onPress }: { readonly onPress: () => void }) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  return (
    <Touchable role="button" onPress={onPress} style={[shared.wideButton, styles.remove]}>
      <Text style={[shared.wideButtonText, styles.removeText]}>{t('beacon.delete')}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  remove: { marginHorizontal: 14, marginTop: 14, borderColor: stateColors.failed },
  removeText: { color: stateColors.failed },
}));
