import type { PointerEvent as ViewPointerEvent } from 'react';
import type { Terms, TouchEvent } from './page-gesture';

/** A finger that has gone further than this neither rests nor taps. */
export const SLOP = 10;
const TAP_MS = 500;
const NEXT_TAP_MS = 500;

interface Point {
  readonly x: number;
  readonly y: number;
}

/** How the fingers have moved together since the first of them touched. */
interface Way extends Point {
  /** How many times further apart they are. */
  readonly scale: number;
}

interface Follower {
  readonly terms: Terms;
  /** The way that lay behind the fingers when it started; null until then. */
  from: Way | null;
  timer?: ReturnType<typeof setTimeout>;
}

/** The fingers on a view of a page, or its mouse, and the gestures that follow them. */
export class Touch {
  gestures: readonly Terms[] = [];
  private readonly fingers = new Map<number, Point>();
  private followers: readonly Follower[] = [];
  private way: Way = { x: 0, y: 0, scale: 1 };
  private furthest = 0;
  /** The middle of the fingers. */
  private at: Point = { x: 0, y: 0 };
  private corner: Point = { x: 0, y: 0 };
  private touched: Element | null = null;
  private began = 0;
  private ended = 0;
  private isFollowed = false;
  private taps = 0;
  private listening = new AbortController();

  readonly down = (event: ViewPointerEvent): void => {
    if (event.button !== 0) return;
    if (this.fingers.size === 0) this.begin(event);
    this.fingers.set(event.pointerId, { x: event.clientX, y: event.clientY });
    this.at = middleOf(this.fingers);
    const count = this.fingers.size;
    const joining = this.gestures.filter(({ fingers }) => fingers === count);
    this.followers = [...this.followers, ...joining.map((terms) => this.join(terms))];
    for (const { terms } of this.followers) terms.onTouchesDown?.({ numberOfTouches: count });
    this.look();
  };

  private begin({ target, currentTarget }: ViewPointerEvent): void {
    const { left, top } = currentTarget.getBoundingClientRect();
    this.corner = { x: left, y: top };
    this.touched = target as Element;
    this.way = { x: 0, y: 0, scale: 1 };
    this.furthest = 0;
    this.began = performance.now();
    this.isFollowed = false;
    this.listening = new AbortController();
    const { signal } = this.listening;
    window.addEventListener('pointermove', this.move, { signal });
    window.addEventListener('pointerup', this.up, { signal });
    window.addEventListener('pointercancel', this.cancel, { signal });
  }

  private join(terms: Terms): Follower {
    const follower: Follower = { terms, from: null };
    const { activateAfterLongPress: hold } = terms;
    const rests = () => this.furthest <= SLOP && this.fingers.size === 1;
    if (hold) follower.timer = setTimeout(() => rests() && this.start(follower), hold);
    terms.onBegin?.(this.eventSince(this.way));
    return follower;
  }

  private readonly move = ({ pointerId, clientX, clientY }: PointerEvent): void => {
    if (!this.fingers.has(pointerId)) return;
    const before = middleOf(this.fingers);
    this.fingers.set(pointerId, { x: clientX, y: clientY });
    const now = middleOf(this.fingers);
    this.at = now;
    this.way = {
      x: this.way.x + now.x - before.x,
      y: this.way.y + now.y - before.y,
      scale: (this.way.scale * now.apart) / before.apart,
    };
    this.furthest = Math.max(this.furthest, Math.hypot(this.way.x, this.way.y));
    this.look();
  };

  private readonly up = ({ pointerId }: PointerEvent): void => {
    if (!this.fingers.delete(pointerId)) return;
    if (this.fingers.size === 0) this.countTap();
    this.look();
  };

  /** The browser has taken the fingers for itself, or the view is gone. */
  readonly cancel = (): void => {
    this.fingers.clear();
    this.look(false);
  };

  private countTap(): void {
    const now = performance.now();
    if (this.isFollowed || this.furthest > SLOP) this.taps = 0;
    else this.taps = now - this.ended < NEXT_TAP_MS ? this.taps + 1 : 1;
    this.ended = now;
  }

  /** Lets each gesture go on, start or end. */
  private look(success = true): void {
    const count = this.fingers.size;
    for (const follower of this.followers) {
      const { terms, from } = follower;
      if (count < terms.fingers) this.end(follower, success);
      else if (count > (terms.maxPointers ?? count)) this.end(follower, false);
      else if (from) terms.onUpdate?.(this.eventSince(from));
      else if (!terms.activateAfterLongPress && this.furthest >= terms.minDistance) this.start(follower);
    }
    if (count === 0) this.listening.abort();
  }

  private start(follower: Follower): void {
    this.isFollowed = true;
    // Nothing else that the mouse comes over answers it now. Before, it has to be able to leave a button unpressed.
    if (this.touched?.isConnected) for (const id of this.fingers.keys()) this.touched.setPointerCapture(id);
    follower.from = this.way;
    follower.terms.onStart?.(this.eventSince(this.way));
  }

  private end(follower: Follower, success: boolean): void {
    const { terms, from, timer } = follower;
    clearTimeout(timer);
    this.followers = this.followers.filter((one) => one !== follower);
    const isDone = success && (from !== null || this.isTap(terms));
    const event = this.eventSince(from ?? this.way);
    if (from || isDone) terms.onEnd?.(event, isDone);
    terms.onFinalize?.(event, isDone);
  }

  private isTap({ numberOfTaps, maxDuration = TAP_MS }: Terms): boolean {
    if (!numberOfTaps || performance.now() - this.began > maxDuration) return false;
    return this.taps > 0 && this.taps % numberOfTaps === 0;
  }

  private eventSince(from: Way): TouchEvent {
    const { way, at, corner } = this;
    const [x, y] = [at.x - corner.x, at.y - corner.y];
    const moved = { translationX: way.x - from.x, translationY: way.y - from.y };
    return { x, y, focalX: x, focalY: y, ...moved, scale: way.scale / from.scale };
  }
}

function middleOf(fingers: ReadonlyMap<number, Point>): Point & { readonly apart: number } {
  const points = [...fingers.values()];
  const average = (value: (point: Point) => number) =>
    points.reduce((sum, point) => sum + value(point), 0) / points.length;
  const [x, y] = [average((point) => point.x), average((point) => point.y)];
  // A finger alone is as far from itself as ever.
  return { x, y, apart: average((point) => Math.hypot(point.x - x, point.y - y)) || 1 };
}
