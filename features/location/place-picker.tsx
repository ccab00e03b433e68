/*
 * Offers three ways to a place, which all end in `take` and from there in the parent's `onPlace`.
 * The picker stores no chosen place itself: `place` comes from the parent, and `typed` merely
 * moves the map while somebody writes. A position found by the device is taken when it is exact
 * enough; a guess just shows the map where to begin.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import type { LatLon } from '../../foundation/great-circle';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles, onComputer, SmallButton, useTheme, useUnits } from '../../ui';
import { findPlace } from './find-place';
import { isGuess } from './guessed-fix';
import { PlaceField, type PlaceFieldProps } from './place-field';
import { PlaceMap } from './place-map';

export type PlacePickerProps = Omit<PlaceFieldProps, 'label'>;

/** Says where a station stands: typed, pressed on a map, or as this device knows it. */
export function PlacePicker({ place, onPlace, onTyped }: PlacePickerProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const units = useUnits();
  const { location } = useStation();
  const [isLocating, setLocating] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);
  // Never handed to `onPlace`. The map uses it only as long as there is no place to show.
  const [guess, setGuess] = useState<LatLon | null>(null);
  const [typed, setTyped] = useState<LatLon | null>(null);

  // Clears the typed place first, since the map prefers it to `place`. Otherwise, after typing
  // 48.2, 16.37 and pressing elsewhere on the map, the marker would stay at the typed spot.
  function take(found: LatLon | null) {
    setTyped(null);
    onPlace(found);
  }

  async function locate() {
    setLocating(true);
    setProblem(null);
    const found = await findPlace(location);
    setLocating(false);
    if (!found) setProblem(t('beacon.locate.failed'));
    else if (isGuess(found.accuracy)) {
      const distance = units.distanceApprox((found.accuracy ?? 0) / 1000);
      setProblem(t('beacon.locate.guess', { distance }));
      setGuess(found);
    } else take(found);
  }

  function label() {
    if (isLocating) return t('beacon.locating');
    return t(onComputer() ? 'beacon.useComputer' : 'beacon.useCurrent');
  }

  return (
    <View style={styles.picker}>
      <PlaceField
        label={t('beacon.section.position')}
        place={place}
        onPlace={take}
        onTyped={(found) => {
          // Null as soon as the text is no longer a readable place, which sends the map back to
          // `place`.
          setTyped(found);
          onTyped?.(found);
        }}
      />
      <PlaceMap place={typed ?? place} near={guess} onPlace={take} />
      <SmallButton label={label()} disabled={isLocating} ownLine onPress={() => detached('beacon.locate', locate())} />
      <View aria-live="polite">{problem !== null && <Text style={type.caption}>{problem}</Text>}</View>
    </View>
  );
}

const useStyles = makeStyles(() => ({ picker: { gap: 10 } }));
