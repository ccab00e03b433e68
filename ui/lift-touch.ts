import { type GestureResponderEvent, PanResponder } from 'react-native';

/** A finger that rests this long lifts what it touches. */
const HOLD_MS = 350;
/** One that has gone further than this before means something else. */
const MOVED = 8;

interface Point {
  readonly x: number;
  readonly y: number;
}

export interface LiftReactions {
  readonly onPress: () => void;
  /** With the place of the finger within the view. What the view holds must let touches through. */
  readonly onPickUp: (touch: Point) => void;
  /** With the way from where the finger came down. */
  readonly onDragMove: (offset: Point) => void;
  readonly onDrop: () => void;
}

/**
 * A finger on something that can be pressed, or held and dragged, from coming down to going up. A mouse need not hold
 * still first: it has a wheel to scroll with.
 */
export class LiftTouch {
  private readonly reactions: () => LiftReactions;
  private readonly showPressed: (pressed: boolean) => void;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private state: 'none' | 'held' | 'moved' | 'lifted' = 'none';
  private touch: Point = { x: 0, y: 0 };

  /** The reactions are asked for at each turn, so that a drag outlives the drawing that it began in. */
  constructor(reactions: () => LiftReactions, showPressed: (pressed: boolean) => void = () => {}) {
    this.reactions = reactions;
    this.showPressed = showPressed;
  }

  readonly handlers = PanResponder.create({
    onStartShouldSetPanResponder: () => true,
    // A lifted thing keeps the touch, or what lies around it would scroll or close.
    onPanResponderTerminationRequest: () => this.state !== 'lifted',
    onPanResponderGrant: ({ nativeEvent }) => this.begin({ x: nativeEvent.locationX, y: nativeEvent.locationY }),
    onPanResponderMove: (event, { dx, dy }) => this.move({ x: dx, y: dy }, event),
    onPanResponderRelease: (event) => {
      // A browser sends a click after the finger, to whatever has come up in this place by then.
      event.preventDefault();
      const isPress = this.state === 'held';
      this.end();
      if (isPress) this.reactions().onPress();
    },
    onPanResponderTerminate: () => this.end(),
  }).panHandlers;

  get isUnderWay(): boolean {
    return this.state !== 'none';
  }

  get isLifted(): boolean {
    return this.state === 'lifted';
  }

  /** Also for when the view goes away. */
  end(): void {
    clearTimeout(this.timer);
    const wasLifted = this.state === 'lifted';
    this.state = 'none';
    this.showPressed(false);
    if (wasLifted) this.reactions().onDrop();
  }

  private begin(touch: Point): void {
    this.touch = touch;
    this.state = 'held';
    this.showPressed(true);
    this.timer = setTimeout(() => this.lift(), HOLD_MS);
  }

  private lift(): void {
    clearTimeout(this.timer);
    this.state = 'lifted';
    this.showPressed(false);
    this.reactions().onPickUp(this.touch);
  }

  private move(offset: Point, { nativeEvent }: GestureResponderEvent): void {
    const hasMoved = Math.max(Math.abs(offset.x), Math.abs(offset.y)) > MOVED;
    if (this.state === 'held' && hasMoved) {
      if ((nativeEvent as { readonly type?: string }).type === 'mousemove') {
        this.lift();
      } else {
        clearTimeout(this.timer);
        this.state = 'moved';
        this.showPressed(false);
      }
    }
    if (this.state === 'lifted') this.reactions().onDragMove(offset);
  }
}
