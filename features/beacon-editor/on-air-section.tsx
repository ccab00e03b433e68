/*
 * Edits the extras in the packet: course and speed, a voice frequency with tone and offset, and
 * the antenna's PHG digits. The fields save on commit, and the lines below them are worked out
 * from the stored profile, so they show the result of the last commit and do not follow the
 * typing. Text that makes no sense as PHG is still saved, and the message under the field tells of
 * it.
 */
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  ascii,
  FieldHeading,
  GroupBody,
  makeStyles,
  SettingsGroup,
  ToggleRow,
  useShared,
  useTextScale,
  useUnits,
} from '../../ui';
import { describePhg, frequencyCommentPrefix } from '../beacon/beacon-profile';
import type { BeaconSectionProps } from '../beacon/beacon-writer';
import { normalizeDecimalText } from '../beacon/typed-numbers';
import { FieldStack, StoredField } from './stored-field';

/**
 * One digit each for power, height, gain and directivity, as APRS writes them after 'PHG'.
 */
const PHG_LENGTH = 4;

/** What the packet carries besides the position. */
export function OnAirSection(props: BeaconSectionProps) {
  const { profile, save } = props;
  const t = useT();
  // Course and speed need a GPS source. With another source the toggle is disabled, but its stored
  // value stays as it was and counts again when the source goes back to GPS.
  const isMoving = profile.source === 'gps';
  return (
    <SettingsGroup title={t('beacon.section.onAir')}>
      <ToggleRow
        title={t('beacon.courseSpeed')}
        detail={t(isMoving ? 'beacon.courseSpeed.on' : 'beacon.courseSpeed.off')}
        value={profile.includeCourseSpeed}
        disabled={!isMoving}
        onChange={(includeCourseSpeed) => save({ includeCourseSpeed })}
      />
      <GroupBody>
        <FieldStack>
          <VoiceFrequency {...props} />
          <AntennaPhg {...props} />
        </FieldStack>
      </GroupBody>
    </SettingsGroup>
  );
}

/** Each has the share of the line that its example needs. */
const FREQUENCY_FIELDS = [
  { field: 'frequency', label: 'beacon.frequency', placeholder: 'beacon.freqPlaceholder', share: 14 },
  { field: 'tone', label: 'beacon.tonePlaceholder', placeholder: 'beacon.tonePlaceholder', share: 7 },
  { field: 'offsetKhz', label: 'beacon.offsetPlaceholder', placeholder: 'beacon.offsetPlaceholder', share: 9 },
] as const;
/** With less for each, they take several lines. */
const LEAST_SHARE = 7;

/**
 * Each field starts at its share times `LEAST_SHARE` times the text scale: 98, 49 and 63 at scale
 * 1, which makes 226 with the two gaps of 8. On a line of 286 the spare 60 is split 14:7:9, so
 * they grow by 28, 14 and 18. At scale 2 they ask for 436 and wrap on a narrower line. The scale
 * has to stay in the product, or large text would be squeezed instead of wrapped.
 */
function VoiceFrequency({ profile, save }: BeaconSectionProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const textScale = useTextScale();
  // Trimmed because the prefix is made to stand before a comment. An empty result means there is
  // nothing to show, and the line is left out.
  const onAir = frequencyCommentPrefix(profile).trim();
  return (
    <View>
      <FieldHeading
        label={t('beacon.frequency')}
        info={{ placement: 'beacon.frequency', text: t('beacon.frequency.info') }}
      />
      <View style={styles.fields}>
        {FREQUENCY_FIELDS.map(({ field, label, placeholder, share }) => (
          <StoredField
            key={field}
            aria-label={t(label)}
            stored={profile[field]}
            placeholder={t(placeholder)}
            keyboardType="numbers-and-punctuation"
            {...ascii}
            style={[styles.part, { flexGrow: share, flexShrink: 1, flexBasis: share * LEAST_SHARE * textScale }]}
            onCommit={(typed) => {
              const text = normalizeDecimalText(typed);
              // The computed key lets one handler serve all three fields, so each `field` in the
              // table has to be the name of a profile property.
              save({ [field]: text });
              return text;
            }}
          />
        ))}
      </View>
      {onAir !== '' && <Text style={[shared.mono, styles.under]}>{t('beacon.onAir', { text: onAir })}</Text>}
    </View>
  );
}

/**
 * The live region stays mounted while its content changes, because screen readers announce changes
 * inside a region they already know.
 */
function AntennaPhg({ profile, save }: BeaconSectionProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const { system } = useUnits();
  const { phg } = profile;
  // Null covers both an empty field and digits that cannot be read. The two are told apart below
  // by `phg` itself: empty shows nothing, anything else shows the error.
  const meaning = describePhg(phg, system);
  return (
    <View>
      <FieldHeading label={t('beacon.phg')} info={{ placement: 'beacon.phg', text: t('beacon.phg.info') }} />
      <StoredField
        aria-label={t('beacon.phg')}
        stored={phg}
        placeholder={t('beacon.phgPlaceholder')}
        inputMode="numeric"
        maxLength={PHG_LENGTH}
        onCommit={(typed) => {
          // '7a30' becomes '730'. The short result is saved all the same, since the check happens
          // on the next render and not here.
          const digits = typed.replace(/\D/g, '');
          save({ phg: digits });
          return digits;
        }}
      />
      <View aria-live="polite">
        {meaning !== null && <Text style={[shared.mono, styles.under]}>{`PHG${phg} = ${meaning}`}</Text>}
        {meaning === null && phg !== '' && (
          <Text style={[shared.errorText, styles.under]}>{t('beacon.phg.invalid')}</Text>
        )}
      </View>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  fields: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  // Side by side they have to fit on a phone, with the examples in them.
  part: { minWidth: 0, paddingHorizontal: 8, fontSize: 12.5 },
  under: { marginTop: 6 },
}));
