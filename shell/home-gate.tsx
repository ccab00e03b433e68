import { router, usePathname } from 'expo-router';
import { type ReactNode, useEffect, useRef } from 'react';
import { useEngineValue } from '../engine/use-engine';
import { useShownNavOrder } from '../ui/shown-nav-order';
import { homeKey, NAV_ITEMS, navHref } from './navigation/places';

/** Opens the operator's first tab when the app was opened without an address; once, for later changes move nobody. */
export function HomeGate({ children }: { readonly children: ReactNode }) {
  const ready = useEngineValue((engine) => engine.ready);
  const order = useShownNavOrder();
  const path = usePathname();
  const done = useRef(false);
  useEffect(() => {
    if (!ready || done.current) return;
    done.current = true;
    const home = navHref(NAV_ITEMS[homeKey(order)]);
    if (path === '/' && home !== '/') router.replace(home);
  }, [ready, order, path]);
  return children;
}
