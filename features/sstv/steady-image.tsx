import { useState } from 'react';
import { Image, type ImageStyle, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

interface SteadyImageProps {
  readonly uri: string;
  readonly style?: StyleProp<ViewStyle>;
  readonly resizeMode?: ImageStyle['resizeMode'];
}

/** A picture that changes several times a second. The old one stays until the next one can be drawn. */
export function SteadyImage({ uri, style, resizeMode = 'contain' }: SteadyImageProps) {
  const [shown, setShown] = useState(uri);
  const [next, setNext] = useState(uri);
  // One that loads is never given up for a newer one, or a fast change would show none of them.
  if (next === shown && uri !== next) setNext(uri);
  return (
    <View style={style}>
      {[...new Set([shown, next])].map((one) => (
        // The image that has loaded stays the same element: another one would have to load it again.
        <Image
          key={one}
          source={{ uri: one }}
          resizeMode={resizeMode}
          fadeDuration={0}
          style={one === shown ? styles.shown : styles.loading}
          {...(one !== shown && { onLoad: () => setShown(one), onError: () => setShown(one) })}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  shown: StyleSheet.absoluteFill,
  loading: { ...StyleSheet.absoluteFill, opacity: 0 },
});
