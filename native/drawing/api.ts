import type { ComponentType } from 'react';

/** One path of a drawing, filled, outlined or both, always in the drawing's one colour. */
export interface DrawingPart {
  readonly path: string;
  readonly filled?: boolean;
  /** The line's width in units of the view box; a part without one has no outline. */
  readonly width?: number;
  readonly roundEnds?: boolean;
  readonly roundJoins?: boolean;
  readonly opacity?: number;
  /** Degrees clockwise about the centre of the view box. */
  readonly turn?: number;
}

export interface ViewBox {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface DrawingProps {
  readonly width: number;
  readonly height: number;
  readonly box: ViewBox;
  readonly color: string;
  readonly parts: readonly DrawingPart[];
}

/** A small line drawing. It is decoration: no label, no touch. */
export type DrawingComponent = ComponentType<DrawingProps>;

export function boxText({ x, y, width, height }: ViewBox): string {
  return `${x} ${y} ${width} ${height}`;
}

export function turnText(turn: number | undefined, { x, y, width, height }: ViewBox): string | undefined {
  return turn === undefined ? undefined : `rotate(${turn} ${x + width / 2} ${y + height / 2})`;
}
