/*
 * Lets the operator choose between GPS and fixed coordinates as the source of a beacon's position,
 * and edit the fixed ones. The profile holds what lasts: the chosen source, typed coordinates and
 * a located place all go out through save, and the fields show what the profile then holds. Typed
 * text passes through readCoordinate first, while the button takes both coordinates from
 * findPlace. Component state covers only what is passing, such as a refused text, a search under
 * way or its message.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { desktopOsName, isDesktop } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import {
  ChipChoice,
  GroupBody,
  makeStyles,
  onComputer,
  SettingsGroup,
  Touchable,
  useShared,
  useTheme,
  useUnits,
} from '../../ui';
import { GpsReceiverRow } from '../location/gps-receiver-row';
import { isGuess } from '../location/guessed-fix';
import { useGpsReceiver } from '../location/use-gps-receiver';
import type { BeaconSectionProps } from './beacon-writer';
import { findPlace } from './find-place';
import { StoredField } from './stored-field';
import { readCoordinate } from './typed-numbers';

export function PositionSection(props: BeaconSectionProps) {
  const { profile, save } = props;
  const t = useT();
  const text = t(onComputer() ? 'beacon.position.info.computer' : 'beacon.position.info');
  // The fixed fields are mounted only while that source is chosen, so switching to GPS also drops
  // their refusals and messages.
  return (
    <SettingsGroup
      title={t('beacon.section.position')}
      info={{ placement: 'beacon.position', docs: 'beaconing', text }}
    >
      <GroupBody>
        <ChipChoice
          label={t('beacon.section.position')}
          value={profile.source}
          options={[
            { value: 'gps', label: t('beacon.chip.gps') },
            { value: 'fixed', label: t('beacon.chip.fixed') },
          ]}
          onChange={(source) => save({ source })}
        />
        {profile.source === 'fixed' ? <FixedPosition {...props} /> : <NoReceiver />}
      </GroupBody>
      {profile.source === 'gps' && <GpsReceiverRow />}
    </SettingsGroup>
  );
}

/** A computer has no GPS of its own, and what its system knows may be another town. */
function NoReceiver() {
  const { type } = useTheme();
  const t = useT();
  // The loose comparison covers both a missing receiver state and a port of null.
  const hasReceiver = useGpsReceiver()?.setting.port != null;
  if (!onComputer() || hasReceiver) return null;
  const text = isDesktop() ? t('beacon.gps.desktop', { os: desktopOsName() ?? '' }) : t('beacon.gps.browser');
  return <Text style={type.caption}>{text}</Text>;
}

function FixedPosition(props: BeaconSectionProps) {
  const styles = useStyles();
  return (
    <>
      <View style={styles.pair}>
        <Coordinate axis="latitude" {...props} />
        <Coordinate axis="longitude" {...props} />
      </View>
      <UseCurrentPlace {...props} />
    </>
  );
}

/**
 * The literal types from "as const" let profile[field] and the computed key in save be checked
 * against the profile.
 */
const AXES = {
  latitude: { field: 'fixedLatitude', label: 'beacon.latitude', problem: 'composer.form.problem.latitude' },
  longitude: { field: 'fixedLongitude', label: 'beacon.longitude', problem: 'composer.form.problem.longitude' },
} as const;

function Coordinate({ axis, profile, save }: BeaconSectionProps & { readonly axis: keyof typeof AXES }) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const { field, label, problem } = AXES[axis];
  const stored = profile[field];
  // What is stored when a text is refused: another value from elsewhere ends the matter.
  const [refusedOver, setRefusedOver] = useState<number | null | undefined>();
  // Undefined means nothing was refused, since null is a real stored value: no coordinate. With 50
  // stored, "95N" sets refusedOver to 50 and shows the problem; once 48 is stored from elsewhere,
  // the two differ and it disappears.
  const isRefused = refusedOver === stored;

  // Gives back the text for the field: a refused one as typed, an accepted one tidied. For
  // longitude, "8,5W" saves -8.5 and returns "-8.5"; an empty text saves null, which clears the
  // coordinate.
  function commit(typed: string): string {
    const reading = readCoordinate(typed, axis);
    // An accepted text has to reset this too: if it equals the stored value, the profile doesn't
    // change and the old refusal would stay on screen.
    setRefusedOver(reading.kind === 'invalid' ? stored : undefined);
    if (reading.kind === 'invalid') return typed;
    const value = reading.kind === 'value' ? reading.value : null;
    save({ [field]: value });
    return coordinateText(value);
  }

  // The live region is rendered even while empty, because screen readers announce changes inside a
  // region that already exists.
  return (
    <View style={styles.half}>
      <StoredField
        aria-label={t(label)}
        aria-invalid={isRefused}
        stored={coordinateText(stored)}
        placeholder={t(label)}
        keyboardType="numbers-and-punctuation"
        style={isRefused && styles.wrong}
        onCommit={commit}
      />
      <View aria-live="polite">{isRefused && <Text style={shared.errorText}>{t(problem)}</Text>}</View>
    </View>
  );
}

function coordinateText(degrees: number | null): string {
  // Compared with null, not tested for truth, so that 0 on the equator or prime meridian shows as
  // "0".
  return degrees === null ? '' : String(degrees);
}

function UseCurrentPlace({ save }: BeaconSectionProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { location } = useStation();
  const units = useUnits();
  const [isLocating, setLocating] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);

  async function locate() {
    setLocating(true);
    setProblem(null);
    // A refused permission, a failed search or a timeout arrives here as null, not as an
    // exception, so the button is released and the message shown.
    const place = await findPlace(location);
    setLocating(false);
    if (!place) setProblem(t('beacon.locate.failed'));
    else if (isGuess(place.accuracy)) {
      // A guess is reported but not saved, so the stored coordinates stay. Metres become
      // kilometres for the text: 2500 goes in as 2.5.
      const distance = units.distanceApprox((place.accuracy ?? 0) / 1000);
      setProblem(t('beacon.locate.guess', { distance }));
    } else save({ fixedLatitude: place.latitude, fixedLongitude: place.longitude });
  }

  function label() {
    if (isLocating) return t('beacon.locating');
    return t(onComputer() ? 'beacon.useComputer' : 'beacon.useCurrent');
  }

  return (
    <>
      <Touchable
        role="button"
        disabled={isLocating}
        onPress={() => detached('beacon.locate', locate())}
        style={[shared.smallButton, styles.button, isLocating && styles.disabled]}
      >
        <Text style={shared.smallButtonText}>{label()}</Text>
      </Touchable>
      <View aria-live="polite">{problem !== null && <Text style={type.caption}>{problem}</Text>}</View>
    </>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  pair: { flexDirection: 'row', gap: 8 },
  half: { flex: 1, minWidth: 0, gap: 6 },
  wrong: { borderColor: stateColors.failed },
  button: { alignSelf: 'flex-start' },
  disabled: { opacity: 0.45 },
}));
