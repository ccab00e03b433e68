/*
 * Supplies the inputs that payload forms are made of: a labelled field, a pair of fields in a row,
 * and a grid of short fields that edits one list. They keep no values of their own: text comes in
 * through props and each change goes back to the caller, who also supplies the problems. Problems
 * are shown below the inputs in a live region, so screen readers hear them as they appear.
 */
import { Children, type ReactNode } from 'react';
import { Text, TextInput, type TextInputProps, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { ascii, capitals, FieldHeading, makeStyles, type SettingsInfo, useShared, useTheme } from '../../ui';
import { type FormProblem, formProblemText } from './build-payload';

export interface FormFieldProps {
  readonly label: string;
  readonly info?: SettingsInfo;
  readonly value: string;
  readonly onChangeText: (text: string) => void;
  /**
   * Shown whenever it is set, but in the colour of an error only once the field has text.
   */
  readonly problem?: FormProblem;
  /**
   * Naming a keyboard also adds the shared ascii props to the input.
   */
  readonly keyboard?: TextInputProps['keyboardType'];
  /** Turns what is typed into capitals. */
  readonly caps?: boolean;
  readonly placeholder?: string;
  /** Between the field and its problem. */
  readonly after?: ReactNode;
}

/** A field of a payload's form. What is still to be filled in is no mistake yet, so its problem stays quiet. */
export function FormField({ label, info, value, onChangeText, problem, keyboard, caps, ...rest }: FormFieldProps) {
  const shared = useShared();
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  // Spaces alone count as empty. A latitude of 91 turns the field red, while a missing one only
  // shows its text as a quiet hint.
  const isWrong = problem !== undefined && value.trim() !== '';
  return (
    <View>
      <FieldHeading label={label} info={info} />
      <TextInput
        aria-label={label}
        aria-invalid={isWrong}
        value={value}
        placeholder={rest.placeholder}
        placeholderTextColor={colors.neutral600}
        keyboardType={keyboard}
        {...(keyboard && ascii)}
        autoCorrect={false}
        style={[shared.input, isWrong && styles.wrong]}
        {...(caps ? capitals(onChangeText) : { autoCapitalize: 'none', onChangeText })}
      />
      {rest.after}
      <View aria-live="polite">
        {problem && (
          <Text style={[type.caption, styles.problem, isWrong && styles.wrongText]}>{formProblemText(problem, t)}</Text>
        )}
      </View>
    </View>
  );
}

/** Two fields side by side. */
export function Pair({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  // React's Children.map also calls back for a null or false child, so a field left out by a
  // condition still takes its half and the other keeps its width.
  return (
    <View style={styles.pair}>
      {Children.map(children, (field) => (
        <View style={styles.half}>{field}</View>
      ))}
    </View>
  );
}

interface SlotGridProps {
  readonly count: number;
  readonly columns: number;
  /**
   * Doubles as the React key, so the labels within one grid have to differ.
   */
  readonly label: (index: number) => string;
  /**
   * May be shorter than count, in which case the remaining slots are empty.
   */
  readonly values: readonly string[];
  readonly numeric?: boolean;
  readonly problemFor?: (index: number) => FormProblem | undefined;
  /**
   * Gets the full list of count values, not just the one that changed.
   */
  readonly onChange: (values: readonly string[]) => void;
}

/** Many short fields that make one list. */
export function SlotGrid({ count, columns, label, values, numeric, problemFor, onChange }: SlotGridProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // With a count of 5, the list ['7'] becomes '7' and four empty strings. Values past the count
  // are left out, and so are missing from the next change. An edit makes a copy through with(), so
  // the caller's list isn't altered.
  const slots = Array.from({ length: count }, (_, index) => values[index] ?? '');
  const problems = slots.map((_, index) => problemFor?.(index));
  // Each slot with a problem gets a red border, even an empty one, but there is room for one text,
  // so the first in order is shown.
  const firstProblem = problems.find((problem) => problem !== undefined);
  return (
    <View>
      <View style={styles.grid}>
        {slots.map((value, index) => (
          <View key={label(index)} style={[styles.slot, { width: `${100 / columns}%` }]}>
            <Text style={type.caption}>{label(index)}</Text>
            <TextInput
              aria-label={label(index)}
              aria-invalid={problems[index] !== undefined}
              value={value}
              keyboardType={numeric ? 'numbers-and-punctuation' : 'default'}
              {...(numeric && ascii)}
              autoCapitalize="none"
              autoCorrect={false}
              style={[shared.input, styles.slotInput, problems[index] && styles.wrong]}
              onChangeText={(typed) => onChange(slots.with(index, typed))}
            />
          </View>
        ))}
      </View>
      <View aria-live="polite">
        {firstProblem && (
          <Text style={[type.caption, styles.problem, styles.wrongText]}>{formProblemText(firstProblem, t)}</Text>
        )}
      </View>
    </View>
  );
}

/**
 * Split in two around each slot: 4 on either side makes 8 between neighbours, and the grid's
 * margin of -4 takes back the outer edges. As padding lies inside the width, five slots of 20%
 * still fit in a row.
 */
const SLOT_GAP = 8;

/**
 * The minWidth of 0 lets a half shrink below the natural width of its input, which would otherwise
 * push the pair out of its row.
 */
const useStyles = makeStyles(({ stateColors }) => ({
  wrong: { borderColor: stateColors.failed },
  wrongText: { color: stateColors.failed },
  problem: { marginTop: 5 },
  pair: { flexDirection: 'row', gap: 10 },
  half: { flex: 1, minWidth: 0 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -SLOT_GAP / 2, rowGap: SLOT_GAP },
  slot: { paddingHorizontal: SLOT_GAP / 2, gap: 4 },
  slotInput: { width: '100%', paddingHorizontal: 8 },
}));
