/*
 * Draws one pass as a line across a round map of the sky, scaled to the width the layout grants.
 * The chart measures itself first and draws once there is room, then stacks its layers from back
 * to front: ground, sun and moon, compass mark, pass, station. Each layer gets the same centre and
 * radius and places its points through the helpers of sky-chart. Ground, lights and pass line are
 * memoised, so that a moving station or a turning device needn't redraw them, provided the caller
 * keeps the identity of the track, sun and moon.
 */
import { memo, useEffect, useState } from 'react';
import { View } from 'react-native';
import Svg, { Circle, G, Line, Path, Rect, Text } from 'react-native-svg';
import { degrees, radians } from '../../../foundation/great-circle';
import { compassPoint } from '../../../foundation/locale/format-measure';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, makeStyles, useTheme } from '../../../ui';
import type { SkyDirection } from '../passes/iss-pass';
import type { SkyTrackPoint } from '../passes/pass-search';
import {
  bearingPoint,
  type ChartPoint,
  elevationRadius,
  nearestIndex,
  skyPath,
  skyPoint,
  travelAngle,
} from './sky-chart';
import { useCompassHeading } from './use-compass-heading';

/**
 * At this size the disc has a radius of 380 / 2 - 26 = 164.
 */
const WIDEST = 380;
/** Outside the rim, for the names of the directions. */
const MARGIN = 26;
/**
 * Below this the names would crowd the disc. The chart needs a width of more than 2 * (40 + 26) =
 * 132 to appear.
 */
const LEAST_RADIUS = 40;
const RINGS = [30, 60];
const BEARINGS = Array.from({ length: 36 }, (_, i) => i * 10);

export interface IssSkyChartProps {
  readonly track: readonly SkyTrackPoint[];
  /**
   * On the same clock as the `at` of the track's points; the arrow goes to the point nearest to
   * it.
   */
  readonly peakAt: number;
  /** Where the station is, while it is up. */
  readonly live: SkyDirection | null;
  /** Where they stand at the peak. */
  readonly sun: SkyDirection | null;
  readonly moon: SkyDirection | null;
  /** The elevation of the dashed ring; 0 for none. */
  readonly line: number;
  /** Whether to show where the top of the device points. */
  readonly compass: boolean;
  /** Told whether that is known. */
  readonly onCompass?: (shown: boolean) => void;
  /** What the chart shows, for screen readers. */
  readonly label: string;
}

/** The sky over the observer with one pass in it, north on top. It doesn't turn with the device. */
export function IssSkyChart({ track, peakAt, live, sun, moon, line, compass, onCompass, label }: IssSkyChartProps) {
  const styles = useStyles();
  // Zero until the first layout, which makes the radius -26 and keeps the svg from being drawn.
  const [room, setRoom] = useState(0);
  const size = Math.min(WIDEST, room);
  // Handed to the parts as two plain numbers: this object is new at each render and would defeat
  // their memo.
  const disc = { centre: size / 2, radius: size / 2 - MARGIN };
  return (
    <View
      accessible
      role="img"
      aria-label={label}
      style={styles.chart}
      onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout.width)}
    >
      {disc.radius > LEAST_RADIUS && (
        <Svg width={size} height={size}>
          <Ground {...disc} line={line} />
          <Lights {...disc} sun={sun} moon={moon} />
          {compass && <CompassMark {...disc} onCompass={onCompass} />}
          <PassLine {...disc} track={track} peakAt={peakAt} />
          {live && <LiveDot at={skyPoint(live, disc.radius, disc.centre)} />}
        </Svg>
      )}
    </View>
  );
}

interface Disc {
  /** Both coordinates of the middle. */
  readonly centre: number;
  /**
   * From the centre to the horizon; ticks lie inside it, names outside.
   */
  readonly radius: number;
}

const Ground = memo(function Ground({ centre, radius, line }: Disc & { readonly line: number }) {
  const { colors } = useTheme();
  // The directions have other names in another language.
  useT();
  // The disc is centred alike in both directions, so one pair of ends serves the horizontal and
  // the vertical line.
  const across = [centre - radius, centre + radius] as const;
  return (
    <>
      <Circle cx={centre} cy={centre} r={radius} fill={colors.surface} stroke={colors.border} />
      {RINGS.map((elevation) => (
        <Circle
          key={elevation}
          cx={centre}
          cy={centre}
          r={elevationRadius(elevation, radius)}
          fill="none"
          stroke={colors.divider}
        />
      ))}
      <Line x1={across[0]} y1={centre} x2={across[1]} y2={centre} stroke={colors.dividerSoft} />
      <Line x1={centre} y1={across[0]} x2={centre} y2={across[1]} stroke={colors.dividerSoft} />
      {line > 0 && (
        <Circle
          cx={centre}
          cy={centre}
          r={elevationRadius(line, radius)}
          fill="none"
          stroke={colors.neutral500}
          strokeDasharray="5 4"
        />
      )}
      {[...RINGS, ...(line > 0 ? [line] : [])].map((elevation) => (
        <Text
          key={elevation}
          x={centre - elevationRadius(elevation, radius) + 4}
          y={centre - 4}
          fontFamily={fonts.mono}
          fontSize={9}
          fill={colors.neutral700}
        >
          {`${elevation}°`}
        </Text>
      ))}
      {BEARINGS.map((bearing) => (
        <Bearing key={bearing} bearing={bearing} centre={centre} radius={radius} />
      ))}
    </>
  );
});

/** A tick on the rim, and every thirty degrees the name of the direction. */
function Bearing({ bearing, centre, radius }: Disc & { readonly bearing: number }) {
  const { colors } = useTheme();
  // Multiples of 90 are also multiples of 30, so a cardinal direction gets the long tick too.
  const isNamed = bearing % 30 === 0;
  const isCardinal = bearing % 90 === 0;
  const rim = bearingPoint(bearing, radius, centre);
  const inner = bearingPoint(bearing, radius - (isNamed ? 7 : 4), centre);
  const name = bearingPoint(bearing, radius + (isCardinal ? 14 : 13), centre);
  // A text's y is its baseline, so the name is lowered by 0.36 of this size, 4.7 for a size of 13,
  // to look centred on its point.
  const fontSize = isCardinal ? 13 : 9;
  return (
    <>
      <Line x1={rim.x} y1={rim.y} x2={inner.x} y2={inner.y} stroke={colors.border} />
      {isNamed && (
        <Text
          x={name.x}
          y={name.y + 0.36 * fontSize}
          textAnchor="middle"
          fontFamily={isCardinal ? fonts.heading : fonts.mono}
          fontSize={fontSize}
          fill={isCardinal ? colors.text : colors.neutral700}
        >
          {isCardinal ? compassPoint(bearing) : String(bearing)}
        </Text>
      )}
    </>
  );
}

/** Closer than this, the names of sun and moon would cover each other. */
const NAMES_APART = 16;
/**
 * Bearings of the sun's strokes; each is the same short line turned about the sun's middle.
 */
const RAYS = [0, 45, 90, 135, 180, 225, 270, 315];

type LightsProps = Disc & Pick<IssSkyChartProps, 'sun' | 'moon'>;

/**
 * The memo compares sun and moon by identity, so equal directions in new objects draw this again.
 */
const Lights = memo(function Lights({ centre, radius, sun, moon }: LightsProps) {
  const { colors } = useTheme();
  const t = useT();
  // Checked here because skyPoint would put a light below the horizon on the rim, as if it were
  // just rising.
  const shownAt = (light: SkyDirection | null) =>
    light && light.elevation > 0 ? skyPoint(light, radius, centre) : null;
  const [sunAt, moonAt] = [shownAt(sun), shownAt(moon)];
  // Measured on the screen, not in the sky. Names that are too close move 7 up for the sun and 7
  // down for the moon, which sets them 14 further apart.
  const areClose = sunAt && moonAt && Math.hypot(sunAt.x - moonAt.x, sunAt.y - moonAt.y) < NAMES_APART;
  const shift = areClose ? 7 : 0;
  const color = colors.neutral700;
  const name = (text: string, { x, y }: ChartPoint, down: number) => {
    // Tells on which side of the light its name goes. Far to the right it goes left, so that it
    // doesn't run out of the chart: with centre 190 and radius 164, from x = 263.8 on.
    const isLeft = x > centre + 0.45 * radius;
    return (
      <Text
        x={isLeft ? x - 10 : x + 10}
        y={y + 3.5 + down}
        textAnchor={isLeft ? 'end' : 'start'}
        fontFamily={fonts.body}
        fontSize={10}
        fill={color}
      >
        {text}
      </Text>
    );
  };
  // The moon's path runs down a half circle on the right and back up a flatter arc on the same
  // side, which leaves a crescent. Its shape is fixed and doesn't tell the phase.
  return (
    <>
      {moonAt && (
        <>
          <Path d={`M${moonAt.x} ${moonAt.y - 5.5}a5.5 5.5 0 0 1 0 11a2.6 5.5 0 0 0 0 -11Z`} fill={color} />
          {name(t('iss.pass.moon'), moonAt, shift)}
        </>
      )}
      {sunAt && (
        <>
          <Circle cx={sunAt.x} cy={sunAt.y} r={3.5} fill={color} />
          {RAYS.map((bearing) => (
            <G key={bearing} x={sunAt.x} y={sunAt.y} rotation={bearing}>
              <Line x1={0} y1={-5.5} x2={0} y2={-8} stroke={color} strokeWidth={1.2} />
            </G>
          ))}
          {name(t('iss.pass.sun'), sunAt, -shift)}
        </>
      )}
    </>
  );
});

/** Where the top of the device points. */
function CompassMark({ centre, radius, onCompass }: Disc & Pick<IssSkyChartProps, 'onCompass'>) {
  const { colors } = useTheme();
  // Read here and not in the chart, so that a new heading redraws just this mark.
  const heading = useCompassHeading(true);
  const isKnown = heading !== null;
  // Reports when a heading becomes known or is lost, not each new heading. The cleanup says false
  // when the mark goes away; it also runs when `onCompass` changes, so a callback made anew at
  // each render would hear false and true every time.
  useEffect(() => {
    onCompass?.(isKnown);
    return () => onCompass?.(false);
  }, [isKnown, onCompass]);
  if (heading === null) return null;
  const tip = bearingPoint(heading, radius - 1, centre);
  // The angle that makes the arrow's base reach 6 to either side, whatever the size of the disc:
  // at a radius of 164 it is atan(6 / 150), about 2.3 degrees.
  const half = degrees(Math.atan2(6, radius - 14));
  const base = [heading - half, heading + half].map((bearing) => bearingPoint(bearing, radius - 14, centre));
  return (
    <>
      <Line
        x1={centre}
        y1={centre}
        x2={tip.x}
        y2={tip.y}
        stroke={colors.brand500}
        strokeDasharray="3 4"
        opacity={0.7}
      />
      <Path d={`M${[tip, ...base].map(({ x, y }) => `${x} ${y}`).join('L')}Z`} fill={colors.brand500} />
    </>
  );
}

type PassLineProps = Disc & Pick<IssSkyChartProps, 'track' | 'peakAt'>;

const PassLine = memo(function PassLine({ centre, radius, track, peakAt }: PassLineProps) {
  const { colors } = useTheme();
  const [rise, set] = [track[0], track.at(-1)];
  // Past this check the track has a point, so `peak` is a valid index. A track of a single point
  // gets its dots but no arrow, as it has no direction.
  if (!rise || !set) return null;
  const stroke = { stroke: colors.text, strokeWidth: 2.5, strokeLinecap: 'round', strokeLinejoin: 'round' } as const;
  const ends = [rise, set].map((end) => skyPoint(end, radius, centre));
  const peak = nearestIndex(track, peakAt);
  const angle = travelAngle(track, peak, radius, centre);
  return (
    <>
      <Path d={skyPath(track, radius, centre)} fill="none" {...stroke} />
      {ends.map(({ x, y }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rise and the set
        <Circle key={i} cx={x} cy={y} r={3} fill={colors.text} />
      ))}
      {angle !== null && <Path d={chevron(skyPoint(track[peak]!, radius, centre), angle)} fill="none" {...stroke} />}
    </>
  );
});

/** Its arms go back from the point by 30 degrees to both sides. */
function chevron({ x, y }: ChartPoint, angle: number): string {
  // Angles are those of the screen, where y grows downwards. For travel to the right, angle 0, the
  // arms end 7.8 behind the point and 4.5 below and above it.
  const [one, other] = [angle + 150, angle - 150].map((arm) => {
    const back = radians(arm);
    return `${x + 9 * Math.cos(back)} ${y + 9 * Math.sin(back)}`;
  });
  return `M${one}L${x} ${y}L${other}`;
}

/**
 * Upper left corners of the four panels, each 5 wide and 6 high, mirrored about the middle. Their
 * outer corners lie 14.6 from it, inside the disc of 15.5 behind them.
 */
const PANELS = [
  [-12.5, -7.5],
  [-12.5, 1.5],
  [7.5, -7.5],
  [7.5, 1.5],
] as const;

/** The station itself, with its truss and solar panels. */
function LiveDot({ at }: { readonly at: ChartPoint }) {
  // The opaque disc hides the pass line beneath, so the figure stays readable. Its tilt of 45
  // degrees is fixed and doesn't follow the direction of travel.
  const { colors } = useTheme();
  const color = colors.brand500;
  return (
    <G x={at.x} y={at.y}>
      <Circle r={19} fill={color} opacity={0.22} />
      <Circle r={15.5} fill={colors.surfaceRaised} />
      <G rotation={-45}>
        <Line x1={-12.5} y1={0} x2={12.5} y2={0} stroke={color} strokeWidth={1.6} />
        {PANELS.map(([x, y]) => (
          <Rect key={`${x} ${y}`} x={x} y={y} width={5} height={6} fill={color} />
        ))}
        <Rect x={-2.25} y={-6.5} width={4.5} height={13} rx={1.5} fill={color} />
      </G>
    </G>
  );
}

/**
 * Stretched, so that onLayout tells the width the parent offers and not that of the svg.
 */
const useStyles = makeStyles(() => ({ chart: { alignSelf: 'stretch', alignItems: 'center' } }));
