/*
 * Edits one place as text. `readPlace` sorts what is typed, and its `kind` decides what follows: a
 * place is previewed by name and grid, a name looks up towns to pick from, and unreadable text is
 * refused once the field is left. Typing reports through `onTyped`, while `onPlace` is called by
 * `take` alone, to which leaving the field, submitting a name and picking a town all lead. The
 * text is compared with `stored`, so the parent must pass a taken place back as `place` for the
 * field to count as unchanged.
 */
import { useEffect, useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { detached } from '../../foundation/detached';
import type { LatLon } from '../../foundation/great-circle';
import { useT } from '../../foundation/locale/i18n-provider';
import { findTowns } from '../../native/place-finder';
import type { Town } from '../../native/place-finder/api';
import {
  endEditing,
  keepEditing,
  makeStyles,
  radius,
  Touchable,
  useDraft,
  usePendingEdit,
  useShared,
  useTheme,
} from '../../ui';
import { toGrid } from '../grid/maidenhead';
import { formatPlace, usePlaceName } from '../grid/place-name';
import { coordinates } from './place-texts';
import { readPlace } from './typed-place';

export interface PlaceFieldProps {
  readonly label: string;
  readonly place: LatLon | null;
  /** Null when the field was emptied. */
  readonly onPlace: (place: LatLon | null) => void;
  /** Told with every letter the place that stands there by now, which is taken when the field is left. */
  readonly onTyped?: (place: LatLon | null) => void;
}

/** Takes a place however people write it: a town, a locator, or coordinates from wherever they were copied. */
export function PlaceField({ label, place, onPlace, onTyped }: PlaceFieldProps) {
  const shared = useShared();
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  // Five decimals, so 48.2 and 16.37 stand in the field as "48.20000, 16.37000"; no place is the
  // empty text.
  const stored = place ? coordinates(place.latitude, place.longitude) : '';
  const [text, type] = useDraft(stored);
  // Holds the refused text itself and not a flag: any change of the text lifts the refusal without
  // a reset, and typing the same text again brings it back.
  const [refused, setRefused] = useState<string | null>(null);
  const reading = readPlace(text, t.language);
  const name = reading.kind === 'name' ? reading.name : null;
  const towns = useTowns(name);
  const isRefused = text === refused;
  // While the text is untouched the place itself is shown, not the rounded one that reading the
  // text would give. A name or unreadable text means no place yet.
  const meant = text === stored ? place : reading.kind === 'place' ? reading.place : null;

  // Drops the pending edit, since the text it would commit is replaced here. The new text is
  // written as `stored` will be once the parent passes the place back, so leaving the field
  // afterwards changes nothing. `onPlace` gets the object as it came, which for a picked town
  // carries more than the two coordinates.
  function take(found: LatLon | null) {
    edit.drop();
    type(found ? coordinates(found.latitude, found.longitude) : '');
    onPlace(found);
  }

  // Runs when the field is left. A name falls through every case: it stays as typed until a town
  // is picked or the name is submitted, because one name may fit several towns.
  const edit = usePendingEdit(() => {
    if (text === stored) return;
    if (reading.kind === 'place') take(reading.place);
    else if (reading.kind === 'empty') take(null);
    else if (reading.kind === 'unreadable') setRefused(text);
  });

  // Asks for itself instead of using `towns`, so it also works before the list has arrived and for
  // a single letter, which `useTowns` doesn't look up. Without a match the text stays as it is.
  async function takeLikeliest(typed: string) {
    const [town] = await findTowns(typed);
    if (town) take(town);
  }

  function problem(): string | null {
    // Shown while still typing, unlike the refusal below, which waits until the field is left. A
    // failed lookup ends here too, as `useTowns` turns it into an empty list.
    if (towns?.length === 0) return t('place.noTown');
    if (!isRefused || reading.kind !== 'unreadable') return null;
    return t(reading.axis === null ? 'place.unreadable' : `composer.form.problem.${reading.axis}`);
  }

  const wrong = problem();
  return (
    <View style={styles.field}>
      <TextInput
        value={text}
        onChangeText={(typed) => {
          type(typed);
          edit.edited();
          // Read anew from `typed`, because `reading` still belongs to the text of the last
          // render.
          const found = readPlace(typed, t.language);
          onTyped?.(found.kind === 'place' ? found.place : null);
        }}
        onSubmitEditing={() => name !== null && detached('place.town', takeLikeliest(name))}
        placeholder={t('place.placeholder')}
        placeholderTextColor={colors.neutral600}
        aria-label={label}
        aria-invalid={wrong !== null}
        autoCapitalize="words"
        autoCorrect={false}
        spellCheck={false}
        autoComplete="off"
        returnKeyType="done"
        style={[shared.input, wrong !== null && styles.wrong]}
        {...endEditing(edit.commit)}
      />
      <View aria-live="polite">
        {wrong !== null && <Text style={shared.errorText}>{wrong}</Text>}
        {wrong === null && meant && <PlaceLine place={meant} />}
      </View>
      {towns && towns.length > 0 && <Towns towns={towns} onPick={take} />}
    </View>
  );
}

/** What people call the place, by which they see that they were understood. */
function PlaceLine({ place }: { readonly place: LatLon }) {
  const { type } = useTheme();
  const name = usePlaceName(place, { includeCountry: true });
  // A missing name is filtered out along with its separator, so the grid locator then stands
  // alone.
  return (
    <Text style={type.caption}>{[name, toGrid(place.latitude, place.longitude)].filter(Boolean).join(' · ')}</Text>
  );
}

interface TownsProps {
  readonly towns: readonly Town[];
  readonly onPick: (town: Town) => void;
}

function Towns({ towns, onPick }: TownsProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.towns} {...keepEditing}>
      {towns.map((town) => {
        // The first part becomes the bold name and the rest the caption: "Graz, Styria, Austria"
        // gives "Graz" and "Styria, Austria". An address without a text gives an empty name.
        const [name = '', ...where] = (formatPlace(town.address, { includeCountry: true }) ?? '').split(', ');
        return (
          <Touchable
            key={coordinates(town.latitude, town.longitude)}
            role="button"
            scaleTo={1}
            wash
            onPress={() => onPick(town)}
            style={styles.town}
          >
            <Text style={type.bodyStrong}>{name}</Text>
            <Text numberOfLines={1} style={[type.caption, styles.where]}>
              {where.join(', ')}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

/** A single letter says nothing yet. */
const SHORTEST_NAME = 2;

/** The towns that somebody may be about to name; null where nobody is, or the answer isn't there yet. */
function useTowns(name: string | null): readonly Town[] | null {
  const asked = name !== null && name.length >= SHORTEST_NAME ? name : null;
  const [found, setFound] = useState<readonly Town[] | null>(null);
  useEffect(() => {
    if (asked === null) {
      setFound(null);
      return;
    }
    // Each run of the effect has its own flag, which the cleanup turns off. An answer that comes
    // late for an earlier name therefore can't replace the towns of the current one.
    let isWanted = true;
    findTowns(asked).then(
      (towns) => isWanted && setFound(towns),
      // A phone asks its system, which may need the network.
      () => isWanted && setFound([]),
    );
    return () => {
      isWanted = false;
    };
  }, [asked]);
  // Checked here as well, since the effect clears `found` only after a render that would still
  // show the old towns.
  return asked === null ? null : found;
}

const useStyles = makeStyles(({ colors, stateColors }) => ({
  field: { gap: 6 },
  wrong: { borderColor: stateColors.failed },
  towns: { borderRadius: radius.control, borderWidth: 1, borderColor: colors.border, overflow: 'hidden' },
  town: { flexDirection: 'row', alignItems: 'baseline', gap: 8, paddingHorizontal: 12, paddingVertical: 10 },
  where: { flexShrink: 1 },
}));
