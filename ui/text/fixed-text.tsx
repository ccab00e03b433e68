import { StyleSheet, Text, type TextProps } from 'react-native';
import { textScale } from '../../native/text-scale';
import { useTextScale } from '../screen-hooks';

/** Letters in a box that can't grow, such as a button on the map: they keep their size where all others are enlarged. */
export function FixedText({ style, ...text }: TextProps) {
  const scale = useTextScale();
  const { fontSize, lineHeight } = StyleSheet.flatten(style) ?? {};
  const kept = !textScale.sparesTexts &&
    scale !== 1 && {
      ...(fontSize && { fontSize: fontSize / scale }),
      ...(lineHeight && { lineHeight: lineHeight / scale }),
    };
  return <Text {...text} allowFontScaling={false} style={[style, kept]} />;
}
