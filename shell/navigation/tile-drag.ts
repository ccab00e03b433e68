import type { NavKey, NavOrder } from '../../config/nav-order';
import { Published } from '../../seam/service';
import { dragPreview, sameOrder } from './arranging';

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
  readonly lifted: LiftedTile | null;
}

interface LiftedTile {
  readonly key: NavKey;
  /** The order that the drag began with: each preview is one exchange in it. */
  readonly base: NavOrder;
  readonly origin: Rect;
}

/**
 * The drawer's tiles while one of them is dragged. The slots of the grid stay where they are, and so do the tiles in the
 * page, whose touch would end if they moved; tiles that have exchanged their slots are drawn in each other's place.
 */
export class TileDrag {
  readonly arrangement: Published<Arrangement>;
  private readonly slots: Rect[] = [];
  /** Where the finger came down, within the grid. */
  private from: Point = { x: 0, y: 0 };
  /** The order from outside, while a tile is in the air. */
  private next: NavOrder | null = null;

  constructor(order: NavOrder) {
    this.arrangement = new Published<Arrangement>({ order, lifted: null });
  }

  /** Shows another order, once no tile is in the air. */
  show(order: NavOrder): void {
    if (this.arrangement.get().lifted) this.next = order;
    else this.arrangement.set({ order, lifted: null });
  }

  slotLaidOut(position: number, slot: Rect): void {
    this.slots[position] = slot;
  }

  /** `touch` is where the finger lies within the tile. */
  pickUp(key: NavKey, touch: Point): void {
    const { order } = this.arrangement.get();
    const origin = this.slots[order.indexOf(key)];
    if (!origin) return;
    this.from = { x: origin.x + touch.x, y: origin.y + touch.y };
    this.arrangement.set({ order, lifted: { key, base: order, origin } });
  }

  /** The finger has gone this far since it came down. */
  move(by: Point): void {
    const { order, lifted } = this.arrangement.get();
    if (!lifted) return;
    const under = order[this.slotAt({ x: this.from.x + by.x, y: this.from.y + by.y })] ?? null;
    const preview = dragPreview(lifted.base, order, lifted.key, under);
    if (preview) this.arrangement.set({ order: preview, lifted });
  }

  /** Answers the order that the drag has made, or null when it has changed nothing. */
  drop(): NavOrder | null {
    const { order, lifted } = this.arrangement.get();
    if (!lifted) return null;
    const isChanged = !sameOrder(order, lifted.base);
    this.arrangement.set({ order: isChanged ? order : (this.next ?? order), lifted: null });
    this.next = null;
    return isChanged ? order : null;
  }

  /** How far from its own slot a tile is drawn. */
  offsetOf(key: NavKey): Point {
    const { order, lifted } = this.arrangement.get();
    const own = lifted && this.slots[lifted.base.indexOf(key)];
    const shown = this.slots[order.indexOf(key)];
    return own && shown ? { x: shown.x - own.x, y: shown.y - own.y } : { x: 0, y: 0 };
  }

  private slotAt({ x, y }: Point): number {
    return this.slots.findIndex(
      (slot) => x >= slot.x && x < slot.x + slot.width && y >= slot.y && y < slot.y + slot.height,
    );
  }
}
