import { useFocusEffect } from 'expo-router';
import { createContext, type ReactNode, useCallback, useContext, useEffect, useId, useState } from 'react';
import { useScreenFocused } from '../screen-hooks';
import { useRootState } from './open-tab';
import { type PaneSection, sectionRoot } from './sections';
import { pathBelow } from './tabs';

interface AsideOptions {
  /** The aside takes all the room that the page leaves, for a map. */
  readonly fill?: boolean;
}

export interface AsideOffer extends AsideOptions {
  readonly key: string;
  readonly draw: () => ReactNode;
}

/** How the window is laid out around a screen. */
export interface Frame {
  /** Lists stand beside their rows' pages. */
  readonly split: boolean;
  /** The section whose list stands there now. */
  readonly section: PaneSection | null;
  readonly asideRoom: boolean;
  readonly asideShown: boolean;
  /** What a screen wants beside itself; null takes it back. */
  readonly offerAside: (screen: string, offer: AsideOffer | null) => void;
  readonly wantFullWidth: (screen: string, wanted: boolean) => void;
}

/** A phone's window: one screen at a time, from edge to edge. */
const ONE_SCREEN: Frame = {
  split: false,
  section: null,
  asideRoom: false,
  asideShown: false,
  offerAside: () => {},
  wantFullWidth: () => {},
};

export const FrameContext = createContext<Frame>(ONE_SCREEN);

/** Whether lists stand beside their rows' pages. A list's own route then shows `NothingSelected`. */
export function useSplitLayout(): boolean {
  return useContext(FrameContext).split;
}

/** The section whose list stands beside the screens, if one does. */
export function useListPane(): PaneSection | null {
  return useContext(FrameContext).section;
}

/** Whether going back would only close this screen, since the list that it leads to stands beside it. */
export function useListIsBeside(): boolean {
  const section = useListPane();
  const rootState = useRootState();
  const look = useCallback(
    () => section !== null && pathBelow(rootState()) === sectionRoot(section),
    [section, rootState],
  );
  const [isBeside, setBeside] = useState(look);
  // The first screen of all is drawn before the router can tell what lies below it.
  useFocusEffect(useCallback(() => setBeside(look()), [look]));
  return isBeside;
}

/** Whether the window has room for something beside the screen, in place of a page of its own. */
export function useAsideRoom(): boolean {
  return useContext(FrameContext).asideRoom;
}

/** Whether the screen's side content shows, so that the screen can leave it out. */
export function useAsideShown(): boolean {
  return useContext(FrameContext).asideShown;
}

/** Offers content to stand beside this screen where the window has room. Without a key there is none. */
export function useAside(key: string | null, draw: () => ReactNode, { fill = false }: AsideOptions = {}): void {
  const { offerAside } = useContext(FrameContext);
  const focused = useScreenFocused();
  const screen = useId();
  const offered = focused && key !== null;
  // Drawn anew with the screen, since it shows what the screen knows.
  useEffect(() => {
    if (offered) offerAside(screen, { key, draw, fill });
  });
  useEffect(() => {
    if (offered) return () => offerAside(screen, null);
  }, [offered, offerAside, screen]);
}

/** For screens that fill the window, such as the map: without it, a wide window keeps a readable width. */
export function useFullBleed(): void {
  const { wantFullWidth } = useContext(FrameContext);
  const focused = useScreenFocused();
  const screen = useId();
  useEffect(() => {
    if (!focused) return;
    wantFullWidth(screen, true);
    return () => wantFullWidth(screen, false);
  }, [focused, wantFullWidth, screen]);
}
