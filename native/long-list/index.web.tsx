import {
  type CSSProperties,
  createContext,
  type Ref,
  use,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { View } from 'react-native';
import { type CustomItemComponentProps, Virtualizer, type VirtualizerHandle } from 'virtua';
import { GLIDE_MS, type LongListComponent } from './api';
import { Row } from './row';

const SCROLLER: CSSProperties = {
  display: 'flex',
  flexDirection: 'column',
  flex: 1,
  minHeight: 0,
  overflowX: 'hidden',
  overflowY: 'auto',
  overscrollBehavior: 'contain',
  // The list itself keeps its place when rows change their height.
  overflowAnchor: 'none',
  // On most computers' screens, browsers draw what isn't opaque anew for every step of its scrolling.
  background: 'inherit',
};

export const LongList: LongListComponent = ({
  ref,
  data,
  keyOf,
  renderRow,
  rowHeight,
  header,
  footer,
  style,
  contentStyle,
  growsAtTop,
  glides = false,
  onScroll,
}) => {
  const scroller = useRef<HTMLDivElement>(null);
  const rows = useRef<VirtualizerHandle>(null);
  const foot = useRef<View>(null);
  const [rowsBegin, setRowsBegin] = useState(0);
  useImperativeHandle(ref, () => ({
    scrollToRow: (index, align = 'start') => rows.current?.scrollToIndex(index, { align }),
    scrollToEnd: () => {
      const { offsetHeight = 0 } = (foot.current ?? {}) as Partial<HTMLElement>;
      rows.current?.scrollToIndex(data.length - 1, { align: 'end', offset: offsetHeight });
    },
  }));

  function tell() {
    const { scrollTop, scrollHeight, clientHeight } = scroller.current!;
    onScroll?.({ fromStart: scrollTop, fromEnd: scrollHeight - clientHeight - scrollTop });
  }

  return (
    <View style={[{ flex: 1, minHeight: 0, backgroundColor: 'inherit' }, style]}>
      <div ref={scroller} style={SCROLLER}>
        <View style={contentStyle}>
          <View onLayout={({ nativeEvent: { layout } }) => setRowsBegin(layout.y + layout.height)}>{header}</View>
          <GlidesContext value={glides}>
            <Virtualizer
              ref={rows}
              scrollRef={scroller}
              data={data}
              startMargin={rowsBegin}
              itemSize={rowHeight}
              item={GlidingItem}
              shift={growsAtTop}
              onScroll={onScroll && tell}
            >
              {(item, index) => <Row key={keyOf(item)} item={item} isFirst={index === 0} renderRow={renderRow} />}
            </Virtualizer>
          </GlidesContext>
          <View ref={foot}>{footer}</View>
        </View>
      </div>
    </View>
  );
};

/**
 * Whether rows glide may change while they are on the screen. Rows of another component would never be measured, and what
 * isn't measured stays out of sight.
 */
const GlidesContext = createContext(false);

/** Sets a row down in its new place and lets it come from the old one, since elements that change their order can't. */
function GlidingItem({ ref, style, children }: CustomItemComponentProps & { readonly ref?: Ref<HTMLDivElement> }) {
  const glides = use(GlidesContext);
  const row = useRef<HTMLDivElement>(null);
  const { top, visibility } = style;
  const shown = useRef<typeof top>(undefined);
  useLayoutEffect(() => {
    const from = shown.current;
    // Rows are out of sight until they have been measured.
    shown.current = visibility === 'hidden' ? undefined : top;
    if (!glides || typeof from !== 'number' || typeof top !== 'number' || from === top) return;
    row.current?.animate({ transform: [`translateY(${from - top}px)`, 'none'] }, GLIDE_MS);
  }, [glides, top, visibility]);
  return (
    <div ref={ref} style={style}>
      <div ref={row}>{children}</div>
    </div>
  );
}
