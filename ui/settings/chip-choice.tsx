import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { hapticSelect } from '../haptics';
import { Touchable } from '../touchable';
import { FieldHeading, type SettingsInfo } from './groups';
import { useShared } from './shared';

interface ChipOption<Value> {
  readonly value: Value;
  readonly label: string;
  /** The name for screen readers, where the label alone says too little. */
  readonly a11y?: string;
  /** What choosing it means, for the heading's tip. */
  readonly help?: string;
}

interface ChipChoiceProps<Value> {
  /** What is chosen here, for screen readers. */
  readonly label: string;
  /** A stored value that none of the options has leaves all of them unmarked. */
  readonly value: Value;
  readonly options: readonly ChipOption<Value>[];
  readonly disabled?: boolean;
  readonly onChange: (value: Value) => void;
}

/** One of several, as a row of chips that wraps. */
export function ChipChoice<Value extends string | number>({
  label,
  value,
  options,
  disabled = false,
  onChange,
}: ChipChoiceProps<Value>) {
  function choose(chosen: Value) {
    if (chosen === value) return;
    hapticSelect();
    onChange(chosen);
  }

  return (
    <ChipRow label={label}>
      {options.map((option) => (
        <Chip
          key={option.value}
          label={option.label}
          a11y={option.a11y}
          chosen={option.value === value}
          disabled={disabled}
          onPress={() => choose(option.value)}
        />
      ))}
    </ChipRow>
  );
}

/** For chips that choose something other than one of a few known values. */
export function ChipRow({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <View role="radiogroup" aria-label={label} style={useShared().chipRow}>
      {children}
    </View>
  );
}

export interface ChipProps {
  readonly label: string;
  readonly a11y?: string;
  readonly chosen: boolean;
  readonly disabled?: boolean;
  /** "checkbox" for chips of which several may be chosen. */
  readonly role?: 'radio' | 'checkbox';
  readonly onPress?: () => void;
}

export function Chip({ label, a11y = label, chosen, disabled = false, role = 'radio', onPress }: ChipProps) {
  const shared = useShared();
  return (
    <Touchable
      role={role}
      aria-checked={chosen}
      aria-label={a11y}
      disabled={disabled}
      onPress={onPress}
      style={[shared.chip, styles.chip, chosen && shared.chipActive]}
    >
      <Text style={[shared.chipText, chosen && shared.chipTextActive]}>{label}</Text>
    </Touchable>
  );
}

// The names of devices are long: they wrap instead of leaving the row.
const styles = { chip: { maxWidth: '100%', paddingVertical: 5 } } as const;

interface ChipFieldProps<Value> extends ChipChoiceProps<Value> {
  readonly info?: Omit<SettingsInfo, 'text'>;
}

/** The same under its heading, whose tip explains the options one by one. */
export function ChipField<Value extends string | number>({ info, ...choice }: ChipFieldProps<Value>) {
  const text = optionsHelp(choice.options);
  return (
    <View>
      <FieldHeading strong label={choice.label} info={info && { ...info, text }} />
      <ChipChoice {...choice} />
    </View>
  );
}

/** The options one by one, with what each means. */
export function optionsHelp(options: readonly Pick<ChipOption<unknown>, 'label' | 'help'>[]): string {
  return options.map(({ label, help }) => `${label}: ${help}`).join('\n\n');
}
