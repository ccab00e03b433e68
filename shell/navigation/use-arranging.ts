import { useEffect, useState } from 'react';
import { Animated } from 'react-native';
import type { NavKey, NavOrder } from '../../config/nav-order';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import { screenReader } from '../../native/screen-reader';
import { useSnapshot } from '../../seam/use-snapshot';
import { useShownNavOrder } from '../../ui/shown-nav-order';
import { swapNavItems } from './arranging';
import { type Making, PlaceDrag, type Point } from './place-drag';
import { barKeys, NAV_ITEMS } from './places';
import { useSaveOrder } from './save-order';

/** The places in the operator's order, which can be dragged about. What was dropped shows at once and is kept. */
export function useArranging(making: Making) {
  const t = useT();
  const save = useSaveOrder();
  const shown = useShownNavOrder();
  const [drag] = useState(() => new PlaceDrag(shown, making));
  const [floating] = useState(() => new Animated.ValueXY());
  useEffect(() => drag.show(shown), [drag, shown]);
  const { order, lifted } = useSnapshot(drag.arrangement);

  return {
    order,
    lifted,
    /** In the order in which they stand in the page. */
    drawn: lifted?.base ?? order,
    offsetOf: (key: NavKey) => drag.offsetOf(key),
    /** How far the lifted place has gone with the finger. */
    floating,
    slotLaidOut: drag.slotLaidOut.bind(drag),
    pickUp(key: NavKey, touch: Point) {
      floating.setValue({ x: 0, y: 0 });
      drag.pickUp(key, touch);
    },
    moveBy(way: Point) {
      floating.setValue(way);
      drag.move(way);
    },
    drop() {
      const next = drag.drop();
      if (!next) return;
      noteBarAdded(shown, next);
      save(next);
    },
    /** Moves a place by one, for whoever can't drag, and says where it is then. */
    step(key: NavKey, by: 1 | -1) {
      const at = order.indexOf(key);
      const next = swapNavItems(order, at, at + by);
      if (next === order) return;
      drag.show(next);
      save(next);
      const position = next.indexOf(key) + 1;
      screenReader.announce(t('more.a11y.moved', { label: t(NAV_ITEMS[key].label), position, total: next.length }));
    },
  };
}

function noteBarAdded(before: NavOrder, now: NavOrder): void {
  const bar = barKeys(before);
  for (const key of barKeys(now)) if (!bar.includes(key)) trackEvent('nav', 'bar_added', key);
}
