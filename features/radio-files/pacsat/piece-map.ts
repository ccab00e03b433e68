/** How far one stretch of a file is. */
export type PieceCell = 'sent' | 'sending' | 'again' | 'have' | 'missing' | 'waiting';

/** Cuts a file into at most so many cells of whole pieces, and asks how far each is. */
export function pieceMap(
  size: number,
  blockSize: number,
  cells: number,
  cellOf: (offset: number, length: number) => PieceCell,
): PieceCell[] {
  const pieces = Math.ceil(size / blockSize);
  const cellSize = blockSize * Math.ceil(pieces / Math.max(1, cells));
  const map: PieceCell[] = [];
  for (let offset = 0; offset < size; offset += cellSize) map.push(cellOf(offset, Math.min(cellSize, size - offset)));
  return map;
}
