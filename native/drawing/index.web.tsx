import type { CSSProperties } from 'react';
import { boxText, type DrawingComponent, turnText } from './api';

const STYLE: CSSProperties = { display: 'block', flexShrink: 0, pointerEvents: 'none' };

/** The page's own elements: lists hold hundreds of icons, and the drawing library's cost three times as much each. */
export const Drawing: DrawingComponent = ({ width, height, box, color, parts }) => (
  <svg width={width} height={height} viewBox={boxText(box)} fill="none" style={STYLE} aria-hidden="true">
    {parts.map((part) => (
      <path
        key={part.path}
        d={part.path}
        fill={part.filled ? color : undefined}
        stroke={part.width ? color : undefined}
        strokeWidth={part.width}
        strokeLinecap={part.roundEnds ? 'round' : undefined}
        strokeLinejoin={part.roundJoins ? 'round' : undefined}
        opacity={part.opacity}
        transform={turnText(part.turn, box)}
      />
    ))}
  </svg>
);
