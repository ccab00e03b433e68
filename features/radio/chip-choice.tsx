import { Text, View } from 'react-native';
import { FieldHeading, hapticSelect, type SettingsInfo, Touchable, useShared } from '../../ui';

export interface ChipOption<Value> {
  readonly value: Value;
  readonly label: string;
  /** The name for screen readers, where the label alone says too little. */
  readonly a11y?: string;
  /** What choosing it means, for the heading's tip. */
  readonly help?: string;
}

export interface ChipChoiceProps<Value> {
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
  const shared = useShared();

  function choose(chosen: Value) {
    if (chosen === value) return;
    hapticSelect();
    onChange(chosen);
  }

  return (
    <View role="radiogroup" aria-label={label} style={shared.chipRow}>
      {options.map((option) => {
        const chosen = option.value === value;
        return (
          <Touchable
            key={option.value}
            role="radio"
            aria-checked={chosen}
            aria-label={option.a11y ?? option.label}
            disabled={disabled}
            onPress={() => choose(option.value)}
            style={[shared.chip, chosen && shared.chipActive]}
          >
            <Text style={[shared.chipText, chosen && shared.chipTextActive]}>{option.label}</Text>
          </Touchable>
        );
      })}
    </View>
  );
}

export interface ChipFieldProps<Value> extends ChipChoiceProps<Value> {
  readonly info?: Omit<SettingsInfo, 'text'>;
}

/** The same under its heading, whose tip explains the options one by one. */
export function ChipField<Value extends string | number>({ info, ...choice }: ChipFieldProps<Value>) {
  const text = choice.options.map(({ label, help }) => `${label}: ${help}`).join('\n\n');
  return (
    <View>
      <FieldHeading strong label={choice.label} info={info && { ...info, text }} />
      <ChipChoice {...choice} />
    </View>
  );
}
