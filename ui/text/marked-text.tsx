import { Text, type TextProps } from 'react-native';
import { fonts } from '../theme';

interface MarkedTextProps extends Omit<TextProps, 'children'> {
  readonly children: string;
}

/** A text of the catalog in which `backticks` mark what is typed or sent exactly so. */
export function MarkedText({ children, ...rest }: MarkedTextProps) {
  const parts = children.split('`');
  return (
    <Text {...rest}>
      {parts.map((part, index) =>
        index % 2 === 0 ? (
          part
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text stay in their places
          <Text key={index} style={{ fontFamily: fonts.mono }}>
            {part}
          </Text>
        ),
      )}
    </Text>
  );
}
