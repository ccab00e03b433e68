import { Fragment } from 'react';
import type { LongListProps } from '../native/long-list/api';

/** In place of the long list, whose rows exist only near the screen that a test doesn't have. */
export function LongList({ data, keyOf, renderRow, header, footer }: LongListProps<unknown>) {
  return (
    <>
      {header}
      {data.map((item, index) => (
        <Fragment key={keyOf(item)}>{renderRow(item, index === 0)}</Fragment>
      ))}
      {footer}
    </>
  );
}
