/*
 * Draws one input of a command from its description: chips for a select, a text input for the
 * rest, then a hint and, where the caller has names to offer, chips for those. The value lives
 * with the caller: presses and typing go out through `onChange` and come back as `value`. Checking
 * is done outside as well and arrives as `error`.
 */
import { Text, TextInput, type TextInputProps, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { Chip, ChipRow, fonts, makeStyles, useShared, useTheme } from '../../ui';
import type { ServiceField } from './manifest';

interface CommandFieldProps {
  readonly field: ServiceField;
  readonly value: string;
  readonly error: string | null;
  /** Names to press instead of typing them. */
  readonly choices: readonly string[];
  readonly onChange: (value: string) => void;
}

/** One input of a command. */
export function CommandField({ field, value, error, choices, onChange }: CommandFieldProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // `required` also decides what a second press on a chosen chip does: an optional select with
  // “2m” chosen goes back to an empty value, a required one keeps “2m”.
  const { label, required = false, help, options = [] } = field;
  const isChoice = field.type === 'select';
  // A select shows its help even when there is an error, since its chips hand on nothing but
  // listed values or an empty one. For other types the error takes the place of the help.
  const problem = isChoice ? null : error;
  const hint = problem ?? help;
  return (
    <View style={styles.field}>
      <Text style={type.bodyStrong}>
        {label}
        {required && ' *'}
      </Text>
      {isChoice ? (
        <ChipRow label={label}>
          {options.map((option) => (
            <Chip
              key={option.value}
              label={option.label}
              chosen={option.value === value}
              onPress={() => onChange(option.value === value && !required ? '' : option.value)}
            />
          ))}
        </ChipRow>
      ) : (
        <FieldInput field={field} value={value} failed={problem !== null} onChange={onChange} />
      )}
      {hint ? <Text style={[type.caption, problem !== null && styles.problem]}>{hint}</Text> : null}
      {choices.length > 0 && (
        <View style={styles.choices}>
          <Text style={type.caption}>{t('service.savedNames')}</Text>
          <ChipRow label={t('service.savedNames')}>
            {choices.map((name) => (
              <Chip
                key={name}
                label={name}
                chosen={name.toLowerCase() === value.trim().toLowerCase()}
                onPress={() => onChange(name)}
              />
            ))}
          </ChipRow>
        </View>
      )}
    </View>
  );
}

interface FieldInputProps extends Pick<CommandFieldProps, 'field' | 'value' | 'onChange'> {
  readonly failed: boolean;
}

/**
 * A type without an entry gives undefined, which leaves the platform's default keyboard.
 */
const KEYBOARDS = new Map<ServiceField['type'], TextInputProps['keyboardType']>([
  ['phone', 'phone-pad'],
  ['number', 'decimal-pad'],
  ['frequency', 'decimal-pad'],
  ['email', 'email-address'],
  ['phoneOrName', 'numbers-and-punctuation'],
]);

/**
 * These keep the font of the shared input style; other types switch to the body font through
 * `words`.
 */
const PRECISE: ReadonlySet<ServiceField['type']> = new Set(['callsign', 'group', 'frequency']);

/** Longer texts get several lines. */
const ONE_LINE = 30;

function FieldInput({ field, value, failed, onChange }: FieldInputProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type, label, placeholder, maxLength = 0, transform } = field;
  // A text field with a `maxLength` of 30 stays on one line and one with 31 gets several. Without
  // a `maxLength` it counts as 0, so as short.
  const isLong = type === 'text' && maxLength > ONE_LINE;
  // A capital put in by the keyboard would change an address or a saved name, so these types turn
  // that off, unless `transform` asks for capitals.
  const asTyped = type === 'email' || type === 'phoneOrName';
  return (
    <TextInput
      value={value}
      onChangeText={onChange}
      aria-label={label}
      aria-invalid={failed}
      placeholder={placeholder}
      multiline={isLong}
      autoCorrect={false}
      keyboardType={KEYBOARDS.get(type)}
      autoCapitalize={transform === 'upper' ? 'characters' : asTyped ? 'none' : 'sentences'}
      style={[shared.input, !PRECISE.has(type) && styles.words, isLong && styles.long, failed && styles.failed]}
    />
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  field: { gap: 6 },
  choices: { gap: 6 },
  problem: { color: stateColors.failed },
  words: { fontFamily: fonts.body },
  long: { height: 64, paddingVertical: 10, textAlignVertical: 'top' },
  failed: { borderColor: stateColors.failed },
}));
