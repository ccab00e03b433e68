import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useReducer, useState, useSyncExternalStore } from 'react';
import { AppState, useWindowDimensions } from 'react-native';
import { isDesktop } from '../foundation/desktop';
import { timeOfDay } from '../foundation/time/timing';
import { backButton } from '../native/back-button';
import type { BackHandler } from '../native/back-button/api';
import { pointer } from '../native/pointer';
import { screenReader } from '../native/screen-reader';
import { textScale } from '../native/text-scale';
import { useWindowHeight } from '../native/window-height';

const SHORT_HEIGHT = 480;
const NARROW_WIDTH = 360;
const TIGHT_WIDTH = 280;
/** From here a page has room for the navigation beside the list and the conversation. */
const SIDEBAR_FROM = 900;

/**
 * A phone on its side: headers close up, and the tab bar moves to the left. An upright one whose page is enlarged has no
 * width to give away.
 */
export function useShortWindow(): boolean {
  const { width } = useWindowDimensions();
  const height = useWindowHeight();
  return height < SHORT_HEIGHT && height < width;
}

/** How many times as large as usual letters are. Sizes that hold a text grow by it where the text can't wrap. */
export function useTextScale(): number {
  return useSyncExternalStore(textScale.watch, textScale.now, textScale.now);
}

/** The same for small letters, which a browser may show larger than all others. */
export function useSmallTextScale(): number {
  return useSyncExternalStore(textScale.watch, textScale.ofSmallLetters, textScale.ofSmallLetters);
}

/** The width of the window by its letters: half of it where they are twice as large. */
function useWidthForText(): number {
  return useWindowDimensions().width / useTextScale();
}

/** Here a title like "Dashboard" would break in the middle of the word, unless it is set smaller. */
export function useNarrowWindow(): boolean {
  return useWidthForText() < NARROW_WIDTH;
}

/** A phone whose letters or whole pages are enlarged: what usually stands side by side stands below each other. */
export function useTightWindow(): boolean {
  return useWidthForText() < TIGHT_WIDTH;
}

/** Whether this window belongs to the desktop host. */
export function useDesktop(): boolean {
  return isDesktop();
}

/** Whether the navigation stands at the left of the window, in place of the tab bar. */
export function useSidebarNav(): boolean {
  const { width } = useWindowDimensions();
  return (isDesktop() || mouseFirst()) && width >= SIDEBAR_FROM;
}

/** Whether hints speak of clicks instead of touches. */
export function mouseFirst(): boolean {
  return pointer.mouseFirst();
}

/** Whether texts speak of "this computer" where they would say "this phone". */
export function onComputer(): boolean {
  return isDesktop() || mouseFirst();
}

/** The properties that make a right click do what a long press does; `Touchable` has them already. */
export const rightClickProps = pointer.rightClickProps;

/** Whether the app is in front. */
export function useAppActive(): boolean {
  const [active, setActive] = useState(() => AppState.currentState !== 'background');
  useEffect(() => {
    const subscription = AppState.addEventListener('change', (state) => setActive(state === 'active'));
    return () => subscription?.remove();
  }, []);
  return active;
}

export function useScreenReader(): boolean {
  const [on, setOn] = useState(false);
  useEffect(() => {
    let mounted = true;
    const unwatch = screenReader.watch(setOn);
    // A device that cannot answer has none.
    screenReader.isOn().then(
      (answer) => mounted && setOn(answer),
      () => {},
    );
    return () => {
      mounted = false;
      unwatch();
    };
  }, []);
  return on;
}

/** Speaks the text through the screen reader each time it changes to another one. */
export function useAnnounce(text: string | null | undefined): void {
  useEffect(() => {
    if (text) screenReader.announce(text);
  }, [text]);
}

/**
 * For a text that changes with every letter, such as how many are left: speaks it only when a new stage is reached, such
 * as that the letters need a second message. At the stage '' there is nothing to say.
 */
export function useAnnounceAt(stage: string, text: string): void {
  const [news, setNews] = useState({ stage: '', text: '' });
  if (stage !== news.stage) setNews({ stage, text: stage === '' ? '' : text });
  useAnnounce(news.text);
}

/** Whether this screen is the one in front in its navigator. */
export function useScreenFocused(): boolean {
  const [focused, setFocused] = useState(false);
  useFocusEffect(
    useCallback(() => {
      setFocused(true);
      return () => setFocused(false);
    }, []),
  );
  return focused;
}

/** Android's back button, and Escape on a page. The handler answers true when it dealt with the press. */
export function onHardwareBack(handler: BackHandler): () => void {
  return backButton.watch(handler);
}

/** The time at each render, and a render at each interval while `active`, so that ages on screen stay true. */
export function useNow(active: boolean, interval = 30_000): number {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!active) return;
    const timer = setInterval(redraw, interval);
    return () => clearInterval(timer);
  }, [active, interval]);
  return timeOfDay();
}
