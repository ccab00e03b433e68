import { memo, type ReactElement } from 'react';

interface RowProps {
  readonly item: unknown;
  /** Not its place: that changes for all rows whenever one comes in at the top. */
  readonly isFirst: boolean;
  readonly renderRow: (item: never, isFirst: boolean) => ReactElement;
}

/** Keeps a row as it is while its item is the same one. */
export const Row = memo(function Row({ item, isFirst, renderRow }: RowProps) {
  return renderRow(item as never, isFirst);
});
