import type { ComponentType } from 'react';
import { Drawing } from '../../native/drawing';
import type { DrawingPart, ViewBox } from '../../native/drawing/api';
import { type ColorRoles, type ProvColors, useTheme } from '../theme';

export interface IconProps {
  readonly size?: number;
  /** Without one the icon takes its role of the theme. */
  readonly color?: string | null;
  /** In units of the icon's view box, mostly 24 across. */
  readonly strokeWidth?: number;
}

export type Icon = ComponentType<IconProps>;

/** A part of a figure: a line takes the icon's stroke width, an area is filled and has no outline. */
export type FigurePart = Omit<DrawingPart, 'width'> & {
  /** The line's width where it isn't the icon's own. */
  readonly width?: number | ((strokeWidth: number) => number);
  readonly area?: boolean;
};

interface IconDefaults {
  readonly size: number;
  readonly color: keyof ColorRoles | keyof ProvColors;
  readonly strokeWidth?: number;
  readonly box?: ViewBox;
}

export const BOX_24: ViewBox = { x: 0, y: 0, width: 24, height: 24 };
export const BOX_18: ViewBox = { x: 0, y: 0, width: 18, height: 18 };

export function icon(defaults: IconDefaults, figure: readonly FigurePart[]): Icon {
  const draw = partsByWidth(figure);
  return ({ size = defaults.size, color, strokeWidth = defaults.strokeWidth ?? 2 }) => (
    <IconDrawing size={size} color={color} ownColor={defaults.color} box={defaults.box} parts={draw(strokeWidth)} />
  );
}

interface IconDrawingProps {
  readonly size: number;
  readonly color: string | null | undefined;
  readonly ownColor: IconDefaults['color'];
  readonly box?: ViewBox;
  readonly parts: readonly DrawingPart[];
}

export function IconDrawing({ size, color, ownColor, box = BOX_24, parts }: IconDrawingProps) {
  const { colors, provColors } = useTheme();
  const own = ownColor === 'rf' || ownColor === 'internet' ? provColors[ownColor] : colors[ownColor];
  return <Drawing width={size} height={(size * box.height) / box.width} box={box} color={color ?? own} parts={parts} />;
}

/** The parts of a figure at each stroke width that screens use, worked out once. */
export function partsByWidth(figure: readonly FigurePart[]): (strokeWidth: number) => readonly DrawingPart[] {
  const known = new Map<number, readonly DrawingPart[]>();
  return (strokeWidth) => {
    let parts = known.get(strokeWidth);
    if (!parts) {
      parts = figure.map((part) => partAt(part, strokeWidth));
      known.set(strokeWidth, parts);
    }
    return parts;
  };
}

function partAt({ width, area, ...part }: FigurePart, strokeWidth: number): DrawingPart {
  if (area) return { ...part, filled: true };
  return { ...part, width: typeof width === 'function' ? width(strokeWidth) : (width ?? strokeWidth) };
}

export const line = (path: string): FigurePart => ({ path });
/** A line with rounded corners. */
export const bent = (path: string): FigurePart => ({ path, roundJoins: true });
/** A line with rounded ends and corners. */
export const soft = (path: string): FigurePart => ({ path, roundEnds: true, roundJoins: true });
export const area = (path: string, opacity?: number): FigurePart => ({ path, area: true, opacity });

export function circle(x: number, y: number, r: number): string {
  return `M${x - r} ${y}a${r} ${r} 0 1 1 ${2 * r} 0a${r} ${r} 0 1 1 ${-2 * r} 0Z`;
}

/** A rectangle between two corners. */
export function rect(left: number, top: number, right: number, bottom: number, r = 0): string {
  if (r === 0) return `M${left} ${top}H${right}V${bottom}H${left}Z`;
  const turn = (x: number, y: number) => `a${r} ${r} 0 0 1 ${x} ${y}`;
  return (
    `M${left + r} ${top}H${right - r}${turn(r, r)}V${bottom - r}${turn(-r, r)}` +
    `H${left + r}${turn(-r, -r)}V${top + r}${turn(r, -r)}Z`
  );
}
