import type { ReactNode } from 'react';
import { type StyleProp, Text, type TextStyle, View, type ViewStyle } from 'react-native';
import { FixedText, hapticSelect, Touchable } from '../../ui';
import { useOtaStyles } from './use-ota-styles';

/** What every on-the-air screen is made of. A tone means the same on all of them. */

const MOST_COUNTED = 99;

interface OtaCardProps {
  readonly children?: ReactNode;
  readonly style?: StyleProp<ViewStyle>;
  /** "attention" for the one card that wants to be acted on now, "quiet" for an empty or resting state. */
  readonly tone?: 'plain' | 'attention' | 'quiet';
}

export function OtaCard({ children, style, tone = 'plain' }: OtaCardProps) {
  const styles = useOtaStyles();
  return (
    <View
      style={[styles.card, tone === 'attention' && styles.cardAttention, tone === 'quiet' && styles.cardQuiet, style]}
    >
      {children}
    </View>
  );
}

/** Between two rows of a card without inner margins. */
export function OtaDivider({ inset = 14 }: { readonly inset?: number }) {
  const styles = useOtaStyles();
  return <View style={[styles.divider, { marginHorizontal: inset }]} />;
}

interface OtaSectionLabelProps {
  readonly text: string;
  readonly count?: number;
  /** At the far end. */
  readonly right?: ReactNode;
  readonly style?: StyleProp<ViewStyle>;
}

export function OtaSectionLabel({ text, count, right, style }: OtaSectionLabelProps) {
  const styles = useOtaStyles();
  return (
    <View style={[styles.sectionHead, style]}>
      <Text role="heading" aria-level={2} style={styles.sectionLabel}>
        {text}
      </Text>
      <CountPill count={count} />
      <View style={{ flex: 1 }} />
      {right}
    </View>
  );
}

function CountPill({ count = 0 }: { readonly count?: number }) {
  const styles = useOtaStyles();
  if (count <= 0) return null;
  return (
    <View style={styles.countPill}>
      <FixedText style={styles.countPillText}>{count > MOST_COUNTED ? `${MOST_COUNTED}+` : count}</FixedText>
    </View>
  );
}

interface OtaStatProps {
  readonly value: string | number;
  readonly label: string;
  /** It lies on the hero. */
  readonly inverse?: boolean;
  readonly size?: 'medium' | 'large';
  readonly style?: StyleProp<ViewStyle>;
}

/** A figure above what it counts. */
export function OtaStat({ value, label, inverse = false, size = 'medium', style }: OtaStatProps) {
  const styles = useOtaStyles();
  return (
    <View accessible role="img" aria-label={`${label} ${value}`} style={style}>
      <Text
        numberOfLines={1}
        adjustsFontSizeToFit
        style={[size === 'large' ? styles.statLarge : styles.statMedium, inverse && styles.inverseInk]}
      >
        {value}
      </Text>
      <Text numberOfLines={1} style={[styles.statLabel, inverse && styles.inverseInkSoft]}>
        {label}
      </Text>
    </View>
  );
}

interface OtaTimeBarProps {
  /** From 0 to 1. */
  readonly share: number;
  /** "good" and "ending" for time that is left, "brand" for how long the user's own op has been running. */
  readonly tone?: 'good' | 'ending' | 'brand';
  readonly inverse?: boolean;
  readonly height?: number;
}

/** Only a picture of what a text beside it says, so screen readers pass it over. */
export function OtaTimeBar({ share, tone = 'good', inverse = false, height = 6 }: OtaTimeBarProps) {
  const styles = useOtaStyles();
  const fill = { good: styles.barGood, ending: styles.barEnding, brand: styles.barBrand }[tone];
  const percent = Math.round(Math.min(1, Math.max(0, share)) * 100);
  return (
    <View
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      style={[styles.barTrack, inverse && styles.barTrackInverse, { height }]}
    >
      <View style={[styles.barTrack, fill, { height, width: `${percent}%` }]} />
    </View>
  );
}

interface OtaChipProps {
  readonly label: string;
  readonly selected?: boolean;
  readonly onPress: () => void;
  /** One choice of a set, a filter that is on or off, or something that happens once. */
  readonly kind?: 'radio' | 'toggle' | 'action';
  /** What a selected chip is filled with. */
  readonly tone?: 'ink' | 'brand';
  readonly disabled?: boolean;
  /** For long texts: the label takes two lines. */
  readonly wrap?: boolean;
}

export function OtaChip({
  label,
  selected = false,
  onPress,
  kind = 'radio',
  tone = 'ink',
  disabled = false,
  wrap = false,
}: OtaChipProps) {
  const styles = useOtaStyles();
  const [fill, ink] = tone === 'ink' ? [styles.chipInk, styles.chipInkText] : [styles.chipBrand, styles.chipBrandText];

  function press() {
    if (kind !== 'action' && !selected) hapticSelect();
    onPress();
  }

  return (
    <Touchable
      role={kind === 'radio' ? 'radio' : 'button'}
      aria-checked={kind === 'radio' ? selected : undefined}
      aria-pressed={kind === 'toggle' ? selected : undefined}
      disabled={disabled}
      scaleTo={0.96}
      onPress={press}
      style={[styles.chip, wrap && styles.chipWrap, selected && fill, disabled && styles.disabled]}
    >
      <Text numberOfLines={wrap ? 2 : 1} style={[styles.chipText, selected && ink]}>
        {label}
      </Text>
    </Touchable>
  );
}

interface OtaSegment<Value extends string> {
  readonly value: Value;
  readonly label: string;
  readonly count?: number;
}

interface OtaSegmentsProps<Value extends string> {
  readonly value: Value;
  readonly options: readonly OtaSegment<Value>[];
  /** Told of every press, also on the current one. */
  readonly onChange: (value: Value) => void;
}

/** The parts of a page, of which one shows. */
export function OtaSegments<Value extends string>({ value, options, onChange }: OtaSegmentsProps<Value>) {
  const styles = useOtaStyles();

  function choose(chosen: Value) {
    if (chosen !== value) hapticSelect();
    onChange(chosen);
  }

  return (
    <View role="tablist" style={styles.segments}>
      {options.map((option) => {
        const isCurrent = option.value === value;
        return (
          <Touchable
            key={option.value}
            role="tab"
            aria-selected={isCurrent}
            aria-label={option.count ? `${option.label}, ${option.count}` : option.label}
            scaleTo={0.98}
            onPress={() => choose(option.value)}
            style={[styles.segment, isCurrent && styles.segmentCurrent]}
          >
            <Text
              numberOfLines={1}
              adjustsFontSizeToFit
              minimumFontScale={0.85}
              style={[styles.segmentText, isCurrent && styles.segmentCurrentText]}
            >
              {option.label}
            </Text>
            <CountPill count={option.count} />
          </Touchable>
        );
      })}
    </View>
  );
}

interface ButtonProps {
  readonly label: string;
  readonly onPress: () => void;
  readonly disabled?: boolean;
  /** Before the label. */
  readonly icon?: ReactNode;
  readonly style?: StyleProp<ViewStyle>;
  /** The name for screen readers, where the label alone says too little. */
  readonly accessibilityLabel?: string;
}

interface OtaPrimaryButtonProps extends ButtonProps {
  readonly size?: 'large' | 'small';
}

export function OtaPrimaryButton({
  label,
  onPress,
  disabled = false,
  icon,
  size = 'large',
  style,
  accessibilityLabel = label,
}: OtaPrimaryButtonProps) {
  const styles = useOtaStyles();
  const isSmall = size === 'small';
  return (
    <Touchable
      role="button"
      aria-label={accessibilityLabel}
      disabled={disabled}
      onPress={onPress}
      style={[styles.primary, isSmall ? styles.primarySmall : styles.primaryLarge, disabled && styles.disabled, style]}
    >
      {icon}
      <Text numberOfLines={1} style={[styles.primaryText, isSmall && styles.primarySmallText]}>
        {label}
      </Text>
    </Touchable>
  );
}

interface OtaOutlineButtonProps extends ButtonProps {
  /** A destructive action is pressed twice: the first press makes it "dangerArmed". */
  readonly tone?: 'plain' | 'danger' | 'dangerArmed';
  readonly inverse?: boolean;
  readonly textStyle?: StyleProp<TextStyle>;
}

export function OtaOutlineButton({
  label,
  onPress,
  disabled = false,
  tone = 'plain',
  icon,
  inverse = false,
  style,
  textStyle,
  accessibilityLabel = label,
}: OtaOutlineButtonProps) {
  const styles = useOtaStyles();
  return (
    <Touchable
      role="button"
      aria-label={accessibilityLabel}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.outline,
        tone === 'danger' && styles.danger,
        inverse && styles.inverseOutline,
        tone === 'dangerArmed' && styles.dangerArmed,
        pressed && !inverse && tone !== 'dangerArmed' && styles.outlinePressed,
        disabled && styles.disabled,
        style,
      ]}
    >
      {icon}
      <Text
        numberOfLines={1}
        adjustsFontSizeToFit
        minimumFontScale={0.8}
        style={[
          styles.outlineText,
          inverse && styles.inverseInk,
          tone === 'danger' && styles.dangerText,
          tone === 'dangerArmed' && styles.dangerArmedText,
          textStyle,
        ]}
      >
        {label}
      </Text>
    </Touchable>
  );
}

export interface OtaStatusPillProps {
  readonly label: string;
  /** Done; waiting for the other side; the user has to act; refused or failed. */
  readonly tone: 'worked' | 'waiting' | 'action' | 'problem';
  readonly icon?: ReactNode;
}

export function OtaStatusPill({ label, tone, icon }: OtaStatusPillProps) {
  const styles = useOtaStyles();
  const background = {
    worked: styles.statusWorked,
    waiting: styles.statusWaiting,
    action: styles.statusAction,
    problem: styles.statusProblem,
  }[tone];
  return (
    <View style={[styles.statusPill, background]}>
      {icon}
      <Text numberOfLines={1} style={styles.statusText}>
        {label}
      </Text>
    </View>
  );
}
