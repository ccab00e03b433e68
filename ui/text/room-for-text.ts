import type { ViewStyle } from 'react-native';
import { useTextScale, useTightWindow } from '../screen-hooks';

/**
 * For words that take the rest of their row. Where less than `least` of it is left, measured by letters of their usual
 * size, what stands beside them goes below, if the row wraps.
 */
export function useWordsRoom(least: number): ViewStyle {
  return { flexGrow: 1, flexShrink: 1, flexBasis: least * useTextScale(), minWidth: 0 };
}

/** More than half a row, so that the next one doesn't fit beside it; what follows a value still does. */
const LINE_OF_ITS_OWN = '80%';

interface FactRoom {
  readonly label: ViewStyle;
  readonly value: ViewStyle | null;
}

/** For rows of a label and its value, which have to wrap: in a tight window the value stands below its label. */
export function useFactRoom(labelWidth: number): FactRoom {
  const scale = useTextScale();
  return useTightWindow()
    ? { label: { width: LINE_OF_ITS_OWN }, value: { flexBasis: LINE_OF_ITS_OWN } }
    : { label: { width: labelWidth * scale }, value: null };
}
