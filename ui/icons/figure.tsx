import type { ComponentType } from 'react';
import Svg, { Path } from 'react-native-svg';
import { type ColorRoles, type ProvColors, useTheme } from '../theme';

export interface IconProps {
  readonly size?: number;
  /** Without one the icon takes its role of the theme. */
  readonly color?: string | null;
  /** In units of the icon's view box, mostly 24 across. */
  readonly strokeWidth?: number;
}

export type Icon = ComponentType<IconProps>;

/** One path of a figure: a line as wide as the icon's stroke, or an area without an outline. */
interface FigurePart {
  readonly path: string;
  readonly area?: boolean;
  /** A line whose inside is filled as well. */
  readonly filled?: boolean;
  /** The line's width where it isn't the icon's own. */
  readonly width?: number | ((strokeWidth: number) => number);
  readonly roundEnds?: boolean;
  readonly roundJoins?: boolean;
  readonly opacity?: number;
  /** Degrees clockwise about the centre of the view box. */
  readonly turn?: number;
}

interface ViewBox {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

interface IconDefaults {
  readonly size: number;
  readonly color: keyof ColorRoles | keyof ProvColors;
  readonly strokeWidth?: number;
  readonly box?: ViewBox;
}

const BOX_24: ViewBox = { x: 0, y: 0, width: 24, height: 24 };
export const BOX_18: ViewBox = { x: 0, y: 0, width: 18, height: 18 };

export function icon(defaults: IconDefaults, figure: readonly FigurePart[]): Icon {
  return (props) => <Figure {...props} defaults={defaults} parts={figure} />;
}

interface FigureProps extends IconProps {
  readonly defaults: IconDefaults;
  readonly parts: readonly FigurePart[];
}

export function Figure({ defaults, parts, size = defaults.size, color, strokeWidth }: FigureProps) {
  const { colors, provColors } = useTheme();
  const { color: role, box = BOX_24 } = defaults;
  const drawn = color ?? (role === 'rf' || role === 'internet' ? provColors[role] : colors[role]);
  const height = (size * box.height) / box.width;
  return (
    <Svg width={size} height={height} viewBox={`${box.x} ${box.y} ${box.width} ${box.height}`} fill="none">
      {parts.map((part) => (
        <Path
          key={`${part.path} ${part.opacity}`}
          d={part.path}
          fill={part.area || part.filled ? drawn : 'none'}
          stroke={part.area ? 'none' : drawn}
          strokeWidth={lineWidth(part, strokeWidth ?? defaults.strokeWidth ?? 2)}
          strokeLinecap={part.roundEnds ? 'round' : 'butt'}
          strokeLinejoin={part.roundJoins ? 'round' : 'miter'}
          opacity={part.opacity}
          transform={part.turn ? `rotate(${part.turn} ${box.x + box.width / 2} ${box.y + box.height / 2})` : undefined}
        />
      ))}
    </Svg>
  );
}

function lineWidth({ area, width }: FigurePart, strokeWidth: number): number | undefined {
  if (area) return undefined;
  return typeof width === 'function' ? width(strokeWidth) : (width ?? strokeWidth);
}

/** A line with flat ends and sharp corners. */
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
