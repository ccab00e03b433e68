import { useState } from 'react';
import { LongList } from '../../native/long-list';
import { NavRow, ToggleRow } from '../settings/rows';
import { useShared } from '../settings/shared';

const ROWS = Array.from({ length: 5000 }, (_, index) => index);

/** As many rows as no page of settings will ever have: scrolling must stay smooth all the same. */
export function ListChapter() {
  const shared = useShared();
  return (
    <LongList
      data={ROWS}
      keyOf={String}
      renderRow={renderRow}
      rowHeight={63}
      style={shared.list}
      contentStyle={shared.listContent}
    />
  );
}

function renderRow(row: number) {
  return <Row row={row} />;
}

function Row({ row }: { readonly row: number }) {
  const [on, setOn] = useState(true);
  if (row % 3 === 0) return <NavRow title={`Channel ${row}`} status="Connected" onPress={() => {}} />;
  return <ToggleRow title={`Rule ${row}`} detail="Repeats" value={on} onChange={setOn} />;
}
