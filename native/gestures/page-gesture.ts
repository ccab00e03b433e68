import type { AnyGesture, PanEvent, PanGesture, PinchEvent, PinchGesture, TapGesture } from './api';

export type TouchEvent = PanEvent & PinchEvent;

/** What a gesture asks for, and what it does. */
export interface Terms {
  /** It begins with so many fingers, and ends when there are fewer. */
  readonly fingers: number;
  /** How far they go before it starts. */
  minDistance: number;
  maxPointers?: number;
  activateAfterLongPress?: number;
  /** Only for taps. */
  numberOfTaps?: number;
  maxDuration?: number;
  onTouchesDown?: (event: { readonly numberOfTouches: number }) => void;
  onBegin?: (event: TouchEvent) => void;
  onStart?: (event: TouchEvent) => void;
  onUpdate?: (event: TouchEvent) => void;
  onEnd?: (event: TouchEvent, success: boolean) => void;
  onFinalize?: (event: TouchEvent, success: boolean) => void;
}

/** Notes what a gesture of a page is told about itself. */
export class PageGesture implements PanGesture, PinchGesture, TapGesture {
  readonly terms: Terms;

  constructor(terms: Terms) {
    this.terms = terms;
  }

  readonly minDistance = this.noting('minDistance');
  readonly maxPointers = this.noting('maxPointers');
  readonly activateAfterLongPress = this.noting('activateAfterLongPress');
  readonly numberOfTaps = this.noting('numberOfTaps');
  readonly maxDuration = this.noting('maxDuration');
  readonly onTouchesDown = this.noting('onTouchesDown');
  readonly onBegin = this.noting('onBegin');
  readonly onStart = this.noting('onStart');
  readonly onUpdate = this.noting('onUpdate');
  readonly onEnd = this.noting('onEnd');
  readonly onFinalize = this.noting('onFinalize');

  // A page has one thread, follows the middle of all fingers, and knows itself how far a tap may go.
  readonly runOnJS = () => this;
  readonly averageTouches = () => this;
  readonly maxDistance = () => this;

  readonly toGestureArray = () => [this];

  private noting<Name extends keyof Terms>(name: Name) {
    return (term: Terms[Name]) => {
      this.terms[name] = term;
      return this;
    };
  }
}

/** None of them waits for another: a touch that something follows is no tap. */
export function together(...gestures: AnyGesture[]): AnyGesture {
  return { toGestureArray: () => gestures.flatMap((gesture) => gesture.toGestureArray()) };
}
