/*
 * Wraps a growing text field with a counter of the bytes that are left in the message. The caller
 * owns the text and works out the bytes, since the message can hold more than what is typed here.
 * The number alone drives the look: normal, scarce or over the limit. Nothing is cut off, so
 * refusing a message that is too long is up to the caller.
 */
import type { Ref } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { GrowingField } from '../../../native/growing-field';
import type { GrowingFieldHandle } from '../../../native/growing-field/api';
import { makeStyles, radius, useAnnounceAt, useSmallTextScale, useTheme } from '../../../ui';

const MAX_HEIGHT = 140;
/**
 * Inclusive: at 10 bytes left the field turns scarce, at 11 it doesn't.
 */
const FEW_BYTES = 10;
/** Below the words, where the counter stands. */
const COUNTER_LINE = 21;

interface CountedFieldProps {
  readonly ref?: Ref<GrowingFieldHandle>;
  /** Says what belongs in it, inside the empty field and to screen readers. */
  readonly label: string;
  /** Shown in the empty field instead. */
  readonly example?: string;
  readonly value: string;
  readonly onChange: (text: string) => void;
  /** How many bytes the message still takes; below 0 for one that is too long. */
  readonly bytesLeft: number;
  readonly onEnter: () => void;
}

/** A field for what becomes one message. */
export function CountedField({ ref, label, example, value, onChange, bytesLeft, onEnter }: CountedFieldProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  // The room below the words grows with the text size, so the counter doesn't cover the last line:
  // a scale of 2 gives 42 instead of 21.
  const textScale = useSmallTextScale();
  // Exactly 0 left still fits.
  const isOver = bytesLeft < 0;
  // The key changes only when the limit is crossed, not with each further letter. The count is
  // turned positive, so -3 is told as 3 over.
  useAnnounceAt(isOver ? 'over' : '', t('net.over', { count: -bytesLeft }));
  // Excludes the over state, so that only one of the two colours applies.
  const isScarce = !isOver && bytesLeft <= FEW_BYTES;
  return (
    <View>
      <GrowingField
        ref={ref}
        value={value}
        onChangeText={onChange}
        label={label}
        placeholder={example ?? label}
        placeholderTextColor={colors.neutral600}
        maxHeight={MAX_HEIGHT}
        onEnter={onEnter}
        style={[
          styles.field,
          { paddingBottom: COUNTER_LINE * textScale },
          isScarce && styles.scarce,
          isOver && styles.over,
        ]}
      />
      <Text pointerEvents="none" style={[styles.counter, isScarce && styles.scarceText, isOver && styles.overText]}>
        {isOver ? t('net.over', { count: -bytesLeft }) : bytesLeft}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  field: {
    ...type.message,
    paddingHorizontal: 14,
    paddingTop: 7,
    borderRadius: radius.sheet,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceRaised,
  },
  scarce: { borderColor: colors.brand500 },
  over: { borderColor: stateColors.failed },
  counter: { ...type.data, position: 'absolute', right: 14, bottom: 5 },
  scarceText: { color: colors.brand700 },
  overText: { color: stateColors.failed },
}));
