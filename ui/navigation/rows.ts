import { type Href, router, usePathname } from 'expo-router';
import { useCallback, useRef } from 'react';
import { isRowDetail, isWithin, type PaneSection } from './sections';

/** A route parameter as one text: the router gives a list when an address names it twice. */
export function routeParam(value: unknown): string {
  const first = Array.isArray(value) ? value[0] : value;
  return typeof first === 'string' ? first : '';
}

/** What is open beside a list, so that the list can mark its row. */
export interface RowSelection {
  readonly threadId: string | null;
  readonly net: string | null;
  readonly messageId: string | null;
}

export function rowSelection(path: string, params: Readonly<Record<string, unknown>>): RowSelection {
  if (isWithin('/thread', path)) {
    const threadId = routeParam(params.id) || null;
    return { threadId, net: null, messageId: (threadId && routeParam(params.highlight)) || null };
  }
  // The page of a message stands in the place of its conversation.
  if (isWithin('/message', path)) return { threadId: routeParam(params.thread) || null, net: null, messageId: null };
  const net = isWithin('/net', path) ? routeParam(params.group) || null : null;
  return { threadId: null, net, messageId: null };
}

/** Opens a row's page from a list that isn't in the pane. */
export function pushRow(href: Href): void {
  router.push(href);
}

/** Opens a row's page: over the list on a phone, beside it in a wide window, in place of the row that was open. */
export function useRowOpener(section: PaneSection): (href: Href) => void {
  const path = useRef('');
  path.current = usePathname();
  return useCallback(
    (href) => {
      if (isRowDetail(section, path.current)) router.replace(href);
      else pushRow(href);
    },
    [section],
  );
}
