import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { ScrollView, View } from 'react-native';

/** A page that nobody has moved for so long has come to rest: browsers don't tell. */
const REST_MS = 120;
/** Pages beside the one in sight are there before anybody turns to them. */
const DRAWN_BESIDE = 1;

interface PagerProps {
  readonly width: number;
  readonly count: number;
  /** The page in sight. */
  readonly index: number;
  /** Told when another one has come to rest there. */
  readonly onTurn: (index: number) => void;
  readonly draw: (index: number) => ReactNode;
}

/** Pages side by side, of which one shows. */
export function Pager({ width, count, index, onTurn, draw }: PagerProps) {
  const pager = useRef<ScrollView>(null);
  const offset = useRef(0);
  const resting = useRef<ReturnType<typeof setTimeout> | undefined>(undefined);
  useEffect(() => () => clearTimeout(resting.current), []);

  const isPlaced = useRef(false);
  useLayoutEffect(() => {
    const animated = isPlaced.current;
    isPlaced.current = true;
    // Turned by a hand, it is there already.
    if (Math.round(offset.current / width) !== index) pager.current?.scrollTo({ x: index * width, animated });
  }, [index, width]);

  function moved(x: number) {
    offset.current = x;
    clearTimeout(resting.current);
    resting.current = setTimeout(() => {
      const next = Math.min(count - 1, Math.max(0, Math.round(x / width)));
      if (next !== index) onTurn(next);
    }, REST_MS);
  }

  return (
    <ScrollView
      ref={pager}
      horizontal
      pagingEnabled
      showsHorizontalScrollIndicator={false}
      scrollEventThrottle={16}
      contentOffset={{ x: index * width, y: 0 }}
      onScroll={({ nativeEvent }) => moved(nativeEvent.contentOffset.x)}
    >
      {Array.from({ length: count }, (_, page) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a page is its place
        <View key={page} style={{ width }}>
          {Math.abs(page - index) <= DRAWN_BESIDE && draw(page)}
        </View>
      ))}
    </ScrollView>
  );
}
