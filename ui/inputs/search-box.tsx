import { type ReactNode, useState } from 'react';
import { TextInput, type TextInputProps, View } from 'react-native';
import { IconSearch } from '../icons';
import { useTextScale } from '../screen-hooks';
import { makeStyles, radius } from '../theme';

interface SearchBoxProps {
  readonly value: string;
  readonly onChange: (text: string) => void;
  /** Says what is searched, inside the empty box and to screen readers. */
  readonly label: string;
  /** Stands in the empty box in its place. */
  readonly placeholder?: string;
  readonly autoCapitalize?: TextInputProps['autoCapitalize'];
  readonly autoFocus?: boolean;
  /** At the end of the box. */
  readonly children?: ReactNode;
}

export function SearchBox({
  value,
  onChange,
  label,
  placeholder = label,
  autoCapitalize = 'none',
  autoFocus = false,
  children,
}: SearchBoxProps) {
  const styles = useStyles();
  const [endWidth, setEndWidth] = useState(0);
  return (
    <View style={[styles.box, { minWidth: LEAST_WIDTH * useTextScale() }]}>
      <TextInput
        value={value}
        onChangeText={onChange}
        placeholder={placeholder}
        aria-label={label}
        autoFocus={autoFocus}
        autoCapitalize={autoCapitalize}
        autoCorrect={false}
        style={[styles.input, endWidth > 0 && { paddingRight: END_INSET + endWidth + 6 }]}
      />
      <View style={styles.icon}>
        <IconSearch />
      </View>
      <View style={styles.end} onLayout={({ nativeEvent }) => setEndWidth(nativeEvent.layout.width)}>
        {children}
      </View>
    </View>
  );
}

const HEIGHT = 38;
const LEAST_WIDTH = 134;
const END_INSET = 14;

const useStyles = makeStyles(({ colors, type }) => ({
  box: { flex: 1, height: HEIGHT, justifyContent: 'center' },
  // The field is the whole box, so that the keyboard's focus shows around it.
  input: {
    ...type.body,
    height: HEIGHT,
    paddingLeft: 34,
    paddingRight: 16,
    borderRadius: radius.pill,
    backgroundColor: colors.surfaceRaised,
  },
  icon: { position: 'absolute', left: 12, pointerEvents: 'none' },
  end: { position: 'absolute', right: END_INSET },
}));
