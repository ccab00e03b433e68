/*
 * Renders a drawing through the native SVG library, one path element for each part.
 */
import Svg, { Path } from 'react-native-svg';
import { boxText, type DrawingComponent, turnText } from './api';

/**
 * Path texts serve as keys, so they must differ within a drawing. A width of 0 means no outline.
 */
export const Drawing: DrawingComponent = ({ width, height, box, color, parts }) => (
  <Svg width={width} height={height} viewBox={boxText(box)} fill="none" accessible={false} pointerEvents="none">
    {parts.map((part) => (
      <Path
        key={part.path}
        d={part.path}
        fill={part.filled ? color : 'none'}
        stroke={part.width ? color : 'none'}
        strokeWidth={part.width}
        strokeLinecap={part.roundEnds ? 'round' : 'butt'}
        strokeLinejoin={part.roundJoins ? 'round' : 'miter'}
        opacity={part.opacity}
        transform={turnText(part.turn, box)}
      />
    ))}
  </Svg>
);
