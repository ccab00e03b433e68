/*
 * Keeps a native scroll view at its end while the reader is there, and lets it be once he scrolls
 * up. Scroll events decide whether the end is followed, and a new height of the window or the
 * content then scrolls there again if it is. This state lives in refs, so scrolling renders
 * nothing by itself, and `onFollowing` is called only when the answer changes.
 */
import { useImperativeHandle, useRef } from 'react';
import {
  type LayoutChangeEvent,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  ScrollView,
  StyleSheet,
  type View,
} from 'react-native';
import { type FollowingScrollComponent, NEAR_END, NEAR_START, ROOM_ABOVE } from './api';

const SCROLL_EVENTS_MS = 64;
/**
 * Index 0 is passed over when the list picks the child to hold in place, so a changing first child
 * doesn't count.
 */
const KEEP_PLACE = { minIndexForVisible: 1 };

export const FollowingScroll: FollowingScrollComponent = ({
  ref,
  label,
  contentStyle,
  smooth,
  nearEnd = NEAR_END,
  onFollowing,
  onNearStart,
  onNearEdge,
  children,
}) => {
  const scroll = useRef<ScrollView>(null);
  const content = useRef<View>(null!);
  const following = useRef(true);
  const offset = useRef(0);
  const viewHeight = useRef(0);
  const contentHeight = useRef(0);

  function follow(now: boolean) {
    if (now === following.current) return;
    following.current = now;
    onFollowing(now);
  }

  // With `onNearEdge` the end never counts as reached, not even at a distance of 0.
  function isAtEnd(fromEnd: number): boolean {
    return !onNearEdge && fromEnd <= nearEnd;
  }

  useImperativeHandle(ref, () => ({
    followEnd() {
      follow(true);
      scroll.current?.scrollToEnd({ animated: false });
    },
    show(view: View) {
      // Following stops before the scroll, or content that changes its height in between would
      // pull the list back to its end.
      follow(false);
      view.measureLayout(content.current, (_x, y) => {
        // A view at 500 scrolls the list to 400; one at 60 would give -40, and 0 is taken instead.
        const top = Math.max(0, y - ROOM_ABOVE);
        scroll.current?.scrollTo({ y: top, animated: false });
        // A list that was there already doesn't scroll, and tells nothing.
        follow(isAtEnd(contentHeight.current - viewHeight.current - top));
      });
    },
  }));

  function track({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) {
    const { contentOffset, contentSize, layoutMeasurement } = nativeEvent;
    const fromEnd = contentSize.height - layoutMeasurement.height - contentOffset.y;
    const goesUp = contentOffset.y < offset.current;
    // On its way down to a new end the list is far from it for a while.
    if (isAtEnd(fromEnd)) follow(true);
    else if (goesUp) follow(false);
    if (!following.current && goesUp && contentOffset.y <= NEAR_START) onNearStart?.();
    if (!following.current && !goesUp && fromEnd <= NEAR_START) onNearEdge?.();
    // Comes last, because the direction above is judged against the offset of the event before.
    offset.current = contentOffset.y;
  }

  function fitView({ nativeEvent }: LayoutChangeEvent) {
    viewHeight.current = nativeEvent.layout.height;
    if (following.current) scroll.current?.scrollToEnd({ animated: false });
  }

  function fitContent(_width: number, height: number) {
    const added = height - contentHeight.current;
    contentHeight.current = height;
    // In a window 600 high, 200 more may glide into sight, while a first filling of 3000 jumps.
    if (following.current) scroll.current?.scrollToEnd({ animated: smooth && added < viewHeight.current });
  }

  return (
    <ScrollView
      ref={scroll}
      innerViewRef={content}
      nestedScrollEnabled
      aria-label={label}
      contentContainerStyle={[styles.content, contentStyle]}
      maintainVisibleContentPosition={KEEP_PLACE}
      keyboardShouldPersistTaps="handled"
      scrollEventThrottle={SCROLL_EVENTS_MS}
      onScroll={track}
      onLayout={fitView}
      onContentSizeChange={fitContent}
    >
      {children}
    </ScrollView>
  );
};

const styles = StyleSheet.create({ content: { flexGrow: 1 } });
