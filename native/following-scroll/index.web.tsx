import { type CSSProperties, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { View } from 'react-native';
import {
  type FollowingScrollComponent,
  type FollowingScrollHandle,
  type FollowingScrollProps,
  NEAR_END,
  NEAR_START,
  ROOM_ABOVE,
} from './api';

/** Fonts and pictures change heights for a moment after the list has filled its window. */
const SETTLES_MS = 500;

const SCROLLER: CSSProperties = {
  display: 'flex',
  flexDirection: 'column',
  flex: 1,
  minHeight: 0,
  overflowX: 'hidden',
  overflowY: 'auto',
  overscrollBehavior: 'contain',
  // On most computers' screens, browsers draw what isn't opaque anew for every step of its scrolling.
  background: 'var(--page-background)',
};

export const FollowingScroll: FollowingScrollComponent = (props) => {
  const { ref, label, contentStyle, children } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLElement & View>(null);
  const follower = useRef<Follower>(null);
  const latest = useRef(props);
  latest.current = props;

  // Before the first paint, so that nobody sees the list's beginning pass by.
  useLayoutEffect(() => {
    const started = new Follower(scroller.current!, content.current!, latest);
    follower.current = started;
    return () => started.stop();
  }, []);

  useImperativeHandle(ref, () => ({
    followEnd: () => follower.current?.followEnd(),
    show: (view) => follower.current?.show(view),
    keepPlace: () => follower.current?.keepPlace(),
  }));

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
    <div ref={scroller} role="feed" aria-label={label} tabIndex={0} style={SCROLLER}>
      <View ref={content} style={contentStyle}>
        {children}
      </View>
    </div>
  );
};

interface Reader {
  readonly current: Pick<FollowingScrollProps, 'smooth' | 'nearEnd' | 'onFollowing' | 'onNearStart'>;
}

/** Sizes are told between layout and paint, so the end never leaves its place for a frame. */
class Follower implements FollowingScrollHandle {
  private readonly scroller: HTMLElement;
  private readonly reader: Reader;
  private readonly sizes: ResizeObserver;
  /** Null until there is more than its window shows: what it opens with may take a while to come. */
  private filledAt: number | null = null;
  private following = true;
  private top = 0;
  private contentHeight = 0;
  /** How far above the end the reader was when something was about to be added above him. */
  private keptFromEnd: number | null = null;

  constructor(scroller: HTMLElement, content: HTMLElement, reader: Reader) {
    this.scroller = scroller;
    this.reader = reader;
    scroller.addEventListener('scroll', this.track, { passive: true });
    this.sizes = new ResizeObserver(this.keepEnd);
    this.sizes.observe(scroller);
    this.sizes.observe(content);
    this.toEnd('instant');
  }

  stop(): void {
    this.sizes.disconnect();
    this.scroller.removeEventListener('scroll', this.track);
  }

  followEnd(): void {
    this.follow(true);
    this.toEnd('instant');
  }

  show(view: View): void {
    this.follow(false);
    const { top } = (view as unknown as HTMLElement).getBoundingClientRect();
    this.scroller.scrollTop += top - this.scroller.getBoundingClientRect().top - ROOM_ABOVE;
  }

  keepPlace(): void {
    this.keptFromEnd = this.scroller.scrollHeight - this.scroller.scrollTop;
  }

  private readonly track = () => {
    const { scrollTop, scrollHeight, clientHeight } = this.scroller;
    const { nearEnd = NEAR_END } = this.reader.current;
    // On its way down to a new end the list is far from it for a while.
    if (scrollHeight - clientHeight - scrollTop <= nearEnd) this.follow(true);
    else if (scrollTop < this.top) {
      this.follow(false);
      if (scrollTop <= NEAR_START) this.reader.current.onNearStart?.();
    }
    this.top = scrollTop;
  };

  private readonly keepEnd = () => {
    const { scrollHeight, clientHeight, scrollTop } = this.scroller;
    const isLonger = scrollHeight > this.contentHeight;
    this.contentHeight = scrollHeight;
    if (isLonger && this.keptFromEnd !== null) {
      if (!this.following) this.scroller.scrollTop = scrollHeight - this.keptFromEnd;
      this.keptFromEnd = null;
    }
    const now = performance.now();
    if (scrollHeight > clientHeight) this.filledAt ??= now;
    if (!this.following) return;
    const isNear = scrollHeight - scrollTop < 2 * clientHeight;
    const isSettled = this.filledAt !== null && now - this.filledAt > SETTLES_MS;
    const glides = isLonger && isNear && isSettled && this.reader.current.smooth;
    this.toEnd(glides ? 'smooth' : 'instant');
  };

  private toEnd(behavior: ScrollBehavior): void {
    this.scroller.scrollTo({ top: this.scroller.scrollHeight, behavior });
  }

  private follow(following: boolean): void {
    if (following === this.following) return;
    this.following = following;
    this.reader.current.onFollowing(following);
  }
}
