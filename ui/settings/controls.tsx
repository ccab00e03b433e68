import { Text, View } from 'react-native';
import { SwitchFace } from '../../native/switch-face';
import { hapticSelect } from '../haptics';
import type { Icon } from '../icons';
import { useTheme } from '../theme';
import { Touchable } from '../touchable';
import { useShared } from './shared';

interface TapSwitchProps {
  readonly value: boolean;
  readonly disabled?: boolean;
  readonly onChange: (value: boolean) => void;
  /** What it switches, for screen readers. */
  readonly label?: string;
}

/** A switch that flips wherever it is tapped. The platform's own one inside only shows the state. */
export function TapSwitch({ value, disabled = false, onChange, label }: TapSwitchProps) {
  const { colors } = useTheme();

  function flip() {
    onChange(!value);
    hapticSelect();
  }

  return (
    <Touchable
      role="switch"
      aria-checked={value}
      aria-label={label}
      disabled={disabled}
      hitSlop={6}
      scaleTo={1}
      onPress={flip}
    >
      <View pointerEvents="none" aria-hidden importantForAccessibility="no-hide-descendants">
        <SwitchFace value={value} disabled={disabled} onColor={colors.brand500} offColor={colors.neutral400} />
      </View>
    </Touchable>
  );
}

interface ChoiceOption<Value extends string> {
  readonly value: Value;
  readonly label: string;
}

export interface SegmentOption<Value extends string> extends ChoiceOption<Value> {
  /** The name for screen readers, where the label alone says too little. */
  readonly a11y?: string;
  /** Shown instead of the label. */
  readonly icon?: Icon;
}

export interface SegmentedProps<Value extends string> {
  readonly value: Value;
  readonly options: readonly SegmentOption<Value>[];
  readonly onChange: (value: Value) => void;
  /** What is chosen here, for screen readers. */
  readonly label?: string;
  /** The options share all the width there is. */
  readonly fill?: boolean;
  /** They are the parts of a page, of which one shows. */
  readonly tabs?: boolean;
}

/** One of a few, side by side. It shows `value` and tells of every press, also on the one that is chosen already. */
export function Segmented<Value extends string>({
  value,
  options,
  onChange,
  label,
  fill,
  tabs = false,
}: SegmentedProps<Value>) {
  const shared = useShared();
  return (
    <View role={tabs ? 'tablist' : 'radiogroup'} aria-label={label} style={shared.segmented}>
      {options.map((option) => (
        <Segment
          key={option.value}
          {...option}
          role={tabs ? 'tab' : 'radio'}
          selected={option.value === value}
          lines={1}
          fill={fill}
          onPress={() => choose(option.value, value, onChange)}
        />
      ))}
    </View>
  );
}

function choose<Value extends string>(picked: Value, current: Value, onChange: (value: Value) => void): void {
  if (picked !== current) hapticSelect();
  onChange(picked);
}

interface StackedChoiceProps<Value extends string> {
  readonly title: string;
  readonly value: Value;
  readonly options: readonly ChoiceOption<Value>[];
  readonly onChange: (value: Value) => void;
}

/** The same under its title, for more or longer options: they wrap onto further lines. */
export function StackedChoice<Value extends string>({ title, value, options, onChange }: StackedChoiceProps<Value>) {
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View style={shared.stacked}>
      <Text style={type.sectionLabel}>{title}</Text>
      <View role="radiogroup" aria-label={title} style={shared.stackedTrack}>
        {options.map((option) => (
          <Segment
            key={option.value}
            {...option}
            role="radio"
            selected={option.value === value}
            onPress={() => choose(option.value, value, onChange)}
          />
        ))}
      </View>
    </View>
  );
}

interface StackedChipsProps<Value extends string> {
  readonly title: string;
  /** The first segment, chosen while nothing else is. */
  readonly anyLabel: string;
  /** In the order in which they were pressed. */
  readonly values: readonly Value[];
  readonly options: readonly ChoiceOption<Value>[];
  readonly onChange: (values: readonly Value[]) => void;
}

/** Any number of several, or simply any. */
export function StackedChips<Value extends string>({
  title,
  anyLabel,
  values,
  options,
  onChange,
}: StackedChipsProps<Value>) {
  const shared = useShared();
  const { type } = useTheme();

  function chooseAny() {
    if (values.length > 0) hapticSelect();
    onChange([]);
  }

  function flip(value: Value) {
    hapticSelect();
    onChange(values.includes(value) ? values.filter((other) => other !== value) : [...values, value]);
  }

  return (
    <View style={shared.stacked}>
      <Text style={type.sectionLabel}>{title}</Text>
      <View role="group" aria-label={title} style={shared.stackedTrack}>
        <Segment label={anyLabel} role="checkbox" selected={values.length === 0} onPress={chooseAny} />
        {options.map(({ value, label }) => (
          <Segment
            key={value}
            label={label}
            role="checkbox"
            selected={values.includes(value)}
            onPress={() => flip(value)}
          />
        ))}
      </View>
    </View>
  );
}

interface SegmentProps {
  readonly label: string;
  readonly a11y?: string;
  readonly icon?: Icon;
  readonly role: 'radio' | 'checkbox' | 'tab';
  readonly selected: boolean;
  readonly lines?: number;
  readonly fill?: boolean;
  readonly onPress: () => void;
}

function Segment({ label, a11y, icon: OptionIcon, role, selected, lines, fill, onPress }: SegmentProps) {
  const shared = useShared();
  const { colors } = useTheme();
  return (
    <Touchable
      role={role}
      {...(role === 'tab' ? { 'aria-selected': selected } : { 'aria-checked': selected })}
      aria-label={a11y ?? label}
      onPress={onPress}
      style={[shared.segment, fill && { flexGrow: 1 }, selected && shared.segmentActive]}
    >
      {OptionIcon ? (
        <OptionIcon size={18} color={selected ? colors.bg : colors.neutral700} />
      ) : (
        <Text numberOfLines={lines} style={[shared.segmentText, selected && shared.segmentTextActive]}>
          {label}
        </Text>
      )}
    </Touchable>
  );
}
