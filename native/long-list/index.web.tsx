import { type CSSProperties, useImperativeHandle, useRef, useState } from 'react';
import { View } from 'react-native';
import { Virtualizer, type VirtualizerHandle } from 'virtua';
import type { LongListComponent } from './api';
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
    <View style={[{ flex: 1, minHeight: 0 }, style]}>
      <div ref={scroller} style={SCROLLER}>
        <View style={contentStyle}>
          <View onLayout={({ nativeEvent: { layout } }) => setRowsBegin(layout.y + layout.height)}>{header}</View>
          <Virtualizer
            ref={rows}
            scrollRef={scroller}
            data={data}
            startMargin={rowsBegin}
            itemSize={rowHeight}
            shift={growsAtTop}
            onScroll={onScroll && tell}
          >
            {(item, index) => <Row key={keyOf(item)} item={item} index={index} renderRow={renderRow} />}
          </Virtualizer>
          <View ref={foot}>{footer}</View>
        </View>
      </div>
    </View>
  );
};
