import type { NavKey, NavOrder } from '../../config/nav-order';
import { Published } from '../../seam/service';
import { dragPreview, insertPreview, sameOrder } from './arranging';

export interface Point {
  readonly x: number;
  readonly y: number;
}

interface Rect extends Point {
  readonly width: number;
  readonly height: number;
}

interface Arrangement {
  readonly order: NavOrder;
  readonly lifted: LiftedPlace | null;
}

interface LiftedPlace {
  readonly key: NavKey;
  /** The order that the drag began with: each preview is one change of it. */
  readonly base: NavOrder;
  readonly origin: Rect;
}

/** What the places make of one of them over another: those of a grid exchange, those of a column make room. */
export type Making = 'exchange' | 'room';

/**
 * The places of a drawer or sidebar while one of them is dragged. The slots stay where they are, and so do the places in
 * the page, whose touch would end if they moved: they are drawn in each other's slots.
 */
export class PlaceDrag {
  readonly arrangement: Published<Arrangement>;
  private readonly slots: Rect[] = [];
  private readonly making: Making;
  /** Where the finger came down, among the slots. */
  private from: Point = { x: 0, y: 0 };
  /** The order from outside, while a place is in the air. */
  private next: NavOrder | null = null;

  constructor(order: NavOrder, making: Making) {
    this.making = making;
    this.arrangement = new Published<Arrangement>({ order, lifted: null });
  }

  /** Shows another order, once no place is in the air. */
  show(order: NavOrder): void {
    if (this.arrangement.get().lifted) this.next = order;
    else this.arrangement.set({ order, lifted: null });
  }

  slotLaidOut(position: number, slot: Rect): void {
    this.slots[position] = slot;
  }

  /** `touch` is where the finger lies within the place. */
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
    const { base, key } = lifted;
    const at = this.slotAt({ x: this.from.x + by.x, y: this.from.y + by.y });
    const preview =
      this.making === 'exchange'
        ? dragPreview(base, order, key, order[at] ?? null)
        : insertPreview(base, order, key, at < 0 ? null : at);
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

  /** How far from its own slot a place is drawn. */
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
