import { memo, type ReactElement } from 'react';

interface RowProps {
  readonly item: unknown;
  readonly index: number;
  readonly renderRow: (item: never, index: number) => ReactElement;
}

/** Keeps a row as it is while its item is the same one. */
export const Row = memo(function Row({ item, index, renderRow }: RowProps) {
  return renderRow(item as never, index);
});
