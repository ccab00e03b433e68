/*
 * Builds the list for phones on Reanimated's FlatList, which keeps only rows near the screen
 * mounted. Data goes through keyOf and the memoised Row, so a scroll or a new row draws again only
 * what changed. The handle and the retry after a failed jump share one ref to the list, and scroll
 * events reach the caller as two distances.
 */
import { useImperativeHandle, useRef } from 'react';
import { type FlatList, type NativeScrollEvent, type NativeSyntheticEvent, View } from 'react-native';
import Animated, { Easing, LinearTransition } from 'react-native-reanimated';
import { GLIDE_MS, type LongListComponent } from './api';
import { Row } from './row';

const VIEW_POSITION = { start: 0, center: 0.5, end: 1 } as const;
/**
 * Made once outside the component, as is GLIDE, so that each render hands the list the same
 * object.
 */
const KEEP_PLACE = { minIndexForVisible: 0 };
const GLIDE = LinearTransition.duration(GLIDE_MS).easing(Easing.linear);

export const LongList: LongListComponent = ({
  ref,
  data,
  keyOf,
  renderRow,
  header,
  footer,
  style,
  contentStyle,
  growsAtTop,
  glides = false,
  onScroll,
}) => {
  const list = useRef<FlatList>(null);
  useImperativeHandle(ref, () => ({
    scrollToRow: (index, where = 'start') =>
      list.current?.scrollToIndex({ index, viewPosition: VIEW_POSITION[where], animated: false }),
    scrollToEnd: () => list.current?.scrollToEnd({ animated: false }),
  }));

  function tell({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) {
    const { contentOffset, contentSize, layoutMeasurement } = nativeEvent;
    const fromStart = contentOffset.y;
    // What is left below the window: content 5000 high, window 800 and offset 1200 give 3000.
    onScroll?.({ fromStart, fromEnd: contentSize.height - layoutMeasurement.height - fromStart });
  }

  return (
    <Animated.FlatList
      ref={list}
      data={data}
      keyExtractor={keyOf}
      renderItem={({ item, index }) => <Row item={item} isFirst={index === 0} renderRow={renderRow} />}
      windowSize={7}
      // With the keyboard up, a row still takes the first tap.
      keyboardShouldPersistTaps="handled"
      itemLayoutAnimation={glides ? GLIDE : undefined}
      ListHeaderComponent={<View>{header}</View>}
      ListFooterComponent={<View>{footer}</View>}
      style={style}
      contentContainerStyle={contentStyle}
      maintainVisibleContentPosition={growsAtTop ? KEEP_PLACE : undefined}
      onScroll={onScroll && tell}
      scrollEventThrottle={16}
      // A row that was never measured can only be guessed at: go near it, and again once it is there.
      onScrollToIndexFailed={({ index, averageItemLength }) => {
        // Row 400 at an average height of 60 is sought at 24000. Should it still be unmeasured
        // after the 50 ms, the second jump fails too and comes back here with a newer average.
        list.current?.scrollToOffset({ offset: index * averageItemLength, animated: false });
        setTimeout(() => list.current?.scrollToIndex({ index, animated: false }), 50);
      }}
    />
  );
};
