/*
 * Shows a section's list at a width that the operator can change by dragging, by arrow keys or by
 * a double click on its edge. The width lives in `listWidths`, not in the components: the divider
 * writes it through `keepListWidth`, the hook reads it back clamped to the window, and the parent
 * passes the result down as `width`. So a drag becomes visible only by way of that store.
 */
import { type ReactNode, useRef, useState } from 'react';
import { PanResponder, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { uptime } from '../../foundation/time/uptime';
import type { MessageKey } from '../../i18n/catalog';
import { useSnapshot } from '../../seam/use-snapshot';
import { type PaneSection, sectionRoot } from '../../ui/navigation/sections';
import { makeStyles } from '../../ui/theme';
import { NAV_ITEMS, navHref } from '../navigation/places';
import { keepListWidth, listWidths } from './kept-layout';
import { clampListPane, initialListPane, listPaneSize } from './pane-widths';

const KEY_STEP = 24;
const TWO_CLICKS_MS = 400;

/** The width of a section's list in a window that has `room` beside its sidebar. */
export function useListPaneWidth(section: PaneSection | null, room: number): number {
  const widths = useSnapshot(listWidths);
  // Clamped again on reading, since the window may have shrunk since the width was kept. A
  // messages list kept at 600 shows at 520 when the room is 1000, and returns to 600 in a wider
  // window because the kept value stays untouched. Without a section the list takes no width.
  return section ? clampListPane(section, widths[section] ?? initialListPane(section, room), room) : 0;
}

interface ListPaneProps {
  readonly section: PaneSection;
  readonly width: number;
  readonly room: number;
  readonly children: ReactNode;
}

/** The list of a section, beside the screens that its rows open. */
export function ListPane({ section, width, room, children }: ListPaneProps) {
  const styles = useStyles();
  const t = useT();
  return (
    <View role="region" aria-label={t(labelOf(section))} style={[styles.pane, { width }]}>
      {children}
      <Divider section={section} width={width} room={room} />
    </View>
  );
}

/** A section is called like the place that leads to it. */
function labelOf(section: PaneSection): MessageKey {
  // Matches by address, so a section whose root no place leads to falls back to the name of the
  // messages.
  const place = Object.values(NAV_ITEMS).find((item) => navHref(item) === sectionRoot(section));
  return (place ?? NAV_ITEMS.messages).label;
}

/** The edge that the operator drags; arrow keys move it too, and two clicks put it back. */
function Divider({ section, width, room }: Omit<ListPaneProps, 'children'>) {
  const styles = useStyles();
  const t = useT();
  const [dragged, setDragged] = useState(false);
  const { min, max, detail } = listPaneSize(section);

  // The handlers below are created once and would keep seeing the first render's props. They read
  // this ref instead, which each render refreshes.
  const now = useRef({ section, width, room });
  now.current = { section, width, room };
  // Created in a state initializer so that the responder, `start` and `clickedAt` survive the
  // renders that a drag itself causes.
  const [drag] = useState(() => {
    let start = 0;
    // Makes the first click infinitely long after the one before, so it can't count as a second.
    let clickedAt = Number.NEGATIVE_INFINITY;
    const resize = (wanted: number) => {
      const { section, room } = now.current;
      keepListWidth(section, clampListPane(section, wanted, room));
    };
    const { panHandlers } = PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      // Refuses to hand the gesture over when another view asks for it in the middle of a drag.
      onPanResponderTerminationRequest: () => false,
      onPanResponderGrant: () => {
        start = now.current.width;
        setDragged(true);
      },
      // `dx` counts from where the drag began, so it is added to the width of that moment and not
      // to the current one. From 440, a `dx` of -100 gives 340 however many moves led there.
      onPanResponderMove: (_, { dx }) => resize(start + dx),
      onPanResponderRelease: (_, { dx }) => {
        setDragged(false);
        // A release without sideways offset is a click. One that ends a drag leaves `clickedAt` as
        // it was.
        if (dx !== 0) return;
        if (uptime() - clickedAt < TWO_CLICKS_MS) keepListWidth(now.current.section, null);
        clickedAt = uptime();
      },
      onPanResponderTerminate: () => setDragged(false),
    });
    const onKeyDown = (event: { key: string; preventDefault: () => void }) => {
      const step = { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP }[event.key];
      // Other keys find no step and keep their usual effect, such as Tab moving the focus on.
      if (!step) return;
      event.preventDefault();
      resize(now.current.width + step);
    };
    return { ...panHandlers, onKeyDown };
  });

  return (
    <View
      {...drag}
      role="separator"
      aria-label={t('pane.listWidth')}
      aria-valuenow={width}
      aria-valuemin={min}
      aria-valuemax={Math.max(min, Math.min(max, room - detail))}
      {...({ 'aria-orientation': 'vertical', tabIndex: 0 } as object)}
      style={styles.grip}
    >
      <View style={[styles.line, dragged && styles.lineDragged]} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  // Its edge can be gripped from both sides.
  pane: { height: '100%', zIndex: 1 },
  grip: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    right: -4,
    width: 9,
    alignItems: 'center',
    ...({ cursor: 'col-resize', touchAction: 'none', userSelect: 'none' } as object),
  },
  line: { flex: 1, width: 1, backgroundColor: colors.divider },
  lineDragged: { width: 3, backgroundColor: colors.brand500 },
}));
