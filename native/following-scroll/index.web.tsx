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
  // The follower does that itself: browsers don't at the very top, and some never do.
  overflowAnchor: 'none',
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

  // What came and what went may be of one height, which no observer of sizes tells.
  useLayoutEffect(() => follower.current?.keepPlace());

  useImperativeHandle(ref, () => ({
    followEnd: () => follower.current?.followEnd(),
    show: (view) => follower.current?.show(view),
  }));

  return (
    // What comes in above while somebody scrolls back isn't to be read aloud.
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
    <div ref={scroller} role="log" aria-live="off" aria-label={label} tabIndex={0} style={SCROLLER}>
      <View ref={content} style={contentStyle}>
        {children}
      </View>
    </div>
  );
};

interface Reader {
  readonly current: Pick<FollowingScrollProps, 'smooth' | 'nearEnd' | 'onFollowing' | 'onNearStart' | 'onNearEdge'>;
}

/** Sizes are told between layout and paint, so the end never leaves its place for a frame. */
class Follower implements FollowingScrollHandle {
  private readonly scroller: HTMLElement;
  private readonly content: HTMLElement;
  private readonly reader: Reader;
  private readonly sizes: ResizeObserver;
  /** Null until there is more than its window shows: what it opens with may take a while to come. */
  private filledAt: number | null = null;
  private following = true;
  private top = 0;
  private contentHeight = 0;
  /** The first thing in sight, and where it is; null while the end is in sight. */
  private place: { readonly element: Element; readonly top: number } | null = null;

  constructor(scroller: HTMLElement, content: HTMLElement, reader: Reader) {
    this.scroller = scroller;
    this.content = content;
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
    this.scroller.scrollTop += this.topOf(view as unknown as HTMLElement) - ROOM_ABOVE;
    // A list that was there already doesn't scroll, and tells nothing.
    this.follow(this.isAtEnd());
    this.notePlace();
  }

  private readonly track = () => {
    // Scrolling is told before sizes are: whoever sets out just as more is drawn has not left the end behind.
    if (this.following && this.scroller.scrollHeight !== this.contentHeight) this.keepEnd();
    const { scrollTop } = this.scroller;
    const { onNearStart, onNearEdge } = this.reader.current;
    // On its way down to a new end the list is far from it for a while.
    if (this.isAtEnd()) this.follow(true);
    else if (scrollTop < this.top) this.follow(false);
    if (!this.following && scrollTop < this.top && scrollTop <= NEAR_START) onNearStart?.();
    if (!this.following && scrollTop > this.top && this.fromEnd() <= NEAR_START) onNearEdge?.();
    this.top = scrollTop;
    this.notePlace();
  };

  private readonly keepEnd = () => {
    const { scrollHeight, clientHeight, scrollTop } = this.scroller;
    const isLonger = scrollHeight > this.contentHeight;
    this.contentHeight = scrollHeight;
    const now = performance.now();
    if (scrollHeight > clientHeight) this.filledAt ??= now;
    this.keepPlace();
    if (!this.following) return;
    const isNear = scrollHeight - scrollTop < 2 * clientHeight;
    const isSettled = this.filledAt !== null && now - this.filledAt > SETTLES_MS;
    const glides = isLonger && isNear && isSettled && this.reader.current.smooth;
    this.toEnd(glides ? 'smooth' : 'instant');
  };

  /** For who reads further up. */
  keepPlace(): void {
    const moved = this.place?.element.isConnected ? this.topOf(this.place.element) - this.place.top : 0;
    // Any step of our own ends one that the browser is taking.
    if (moved !== 0) this.scroller.scrollTop += moved;
    this.notePlace();
  }

  private notePlace(): void {
    const [, ...rows] = this.following ? [] : this.content.children;
    const element = rows.find((row) => this.topOf(row) + row.clientHeight > 0);
    this.place = element ? { element, top: this.topOf(element) } : null;
  }

  private isAtEnd(): boolean {
    const { nearEnd = NEAR_END, onNearEdge } = this.reader.current;
    return !onNearEdge && this.fromEnd() <= nearEnd;
  }

  private fromEnd(): number {
    const { scrollTop, scrollHeight, clientHeight } = this.scroller;
    return scrollHeight - clientHeight - scrollTop;
  }

  /** Below the upper edge of the window. */
  private topOf(element: Element): number {
    return element.getBoundingClientRect().top - this.scroller.getBoundingClientRect().top;
  }

  private toEnd(behavior: ScrollBehavior): void {
    this.scroller.scrollTo({ top: this.scroller.scrollHeight, behavior });
  }

  private follow(following: boolean): void {
    if (following === this.following) return;
    this.following = following;
    this.reader.current.onFollowing(following);
  }
}
