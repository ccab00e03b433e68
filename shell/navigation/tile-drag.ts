import type { NavKey, NavOrder } from '../../config/nav-order';
import { Published } from '../../seam/service';
import { dragPreview } from './arranging';

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Rect extends Point {
  readonly width: number;
  readonly height: number;
}

export interface Arrangement {
  readonly order: NavOrder;
  readonly lifted: { readonly key: NavKey; readonly origin: Rect } | null;
}

interface Drag {
  /** The order that the drag began with: each preview is one exchange in it. */
  readonly base: NavOrder;
  /** Where the finger came down, within the grid. */
  readonly from: Point;
}

/** The drawer's tiles while one of them is dragged. */
export class TileDrag {
  readonly arrangement: Published<Arrangement>;
  private readonly slots = new Map<NavKey, Rect>();
  private drag: Drag | null = null;
  /** The order from outside, while a drag is under way. */
  private next: NavOrder | null = null;
  private awaitingLayout = false;

  constructor(order: NavOrder) {
    this.arrangement = new Published<Arrangement>({ order, lifted: null });
  }

  /** Shows another order, once no tile is in the air. */
  show(order: NavOrder): void {
    if (this.drag) this.next = order;
    else this.arrangement.set({ order, lifted: null });
  }

  slotLaidOut(key: NavKey, slot: Rect): void {
    this.slots.set(key, slot);
    this.awaitingLayout = false;
  }

  /** `touch` is where the finger lies within the tile. */
  pickUp(key: NavKey, touch: Point): void {
    const origin = this.slots.get(key);
    if (!origin) return;
    const { order } = this.arrangement.get();
    this.drag = { base: order, from: { x: origin.x + touch.x, y: origin.y + touch.y } };
    this.awaitingLayout = false;
    this.arrangement.set({ order, lifted: { key, origin } });
  }

  /** The finger has gone this far since it came down. */
  move(by: Point): void {
    const { order, lifted } = this.arrangement.get();
    if (!this.drag || !lifted || this.awaitingLayout) return;
    const { base, from } = this.drag;
    const under = this.slotAt({ x: from.x + by.x, y: from.y + by.y });
    const preview = dragPreview(base, order, lifted.key, under);
    if (!preview) return;
    // Until the tiles have told of their new places, those are the places of the tiles that stood there.
    const places = order.map((key) => this.slots.get(key));
    preview.forEach((key, at) => {
      const place = places[at];
      if (place) this.slots.set(key, place);
    });
    this.awaitingLayout = true;
    this.arrangement.set({ order: preview, lifted });
  }

  /** Answers the order that the drag has made, or null when it has changed nothing. */
  drop(): NavOrder | null {
    if (!this.drag) return null;
    const { base } = this.drag;
    const { order } = this.arrangement.get();
    this.drag = null;
    this.awaitingLayout = false;
    const changed = order !== base && order.some((key, at) => key !== base[at]);
    this.arrangement.set({ order: changed ? order : (this.next ?? order), lifted: null });
    this.next = null;
    return changed ? order : null;
  }

  private slotAt({ x, y }: Point): NavKey | null {
    for (const [key, slot] of this.slots) {
      if (x >= slot.x && x < slot.x + slot.width && y >= slot.y && y < slot.y + slot.height) return key;
    }
    return null;
  }
}
