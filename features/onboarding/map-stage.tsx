/*
 * Plays a scene in a loop: a trail is uncovered from left to right over a map that stands still,
 * while stations pop up one after the other. Places are kept as parts of the stage and turned into
 * points once the layout has told its size, so nothing is drawn before that. One clock goes to all
 * that moves, which keeps the stations in step with the trail.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Svg, { Path, Rect } from 'react-native-svg';
import { LoopingView } from '../../native/looping-view';
import type { LoopClock, Track } from '../../native/looping-view/api';
import { fonts, makeStyles, SymbolGlyph, useTheme } from '../../ui';
import { during, type StageProps, sceneClock } from './scene';

/**
 * The times in this scene are parts of this: 0.55 comes after 3575 ms.
 */
const LOOP_MS = 6500;
const SYMBOL = 22;

interface Size {
  readonly width: number;
  readonly height: number;
}

/** Places are parts of the stage's width and height. */
interface MapStation {
  /**
   * Serves as the React key too, so no two stations may share one.
   */
  readonly call: string;
  readonly code: string;
  readonly x: number;
  readonly y: number;
  /**
   * When it pops up, as a part of the loop. It can't be later than 0.92, since the last step of
   * popping comes 0.08 after it and the track ends at 1.
   */
  readonly at: number;
}

/**
 * The last one is the car. Its place is the last point of TRAIL, and its time is when the trail
 * has been uncovered entirely, so these have to be changed together.
 */
const STATIONS: readonly MapStation[] = [
  { call: 'N2CALL-7', code: '[', x: 0.12, y: 0.3, at: 0.08 },
  { call: 'N0CALL', code: '-', x: 0.56, y: 0.14, at: 0.2 },
  { call: 'N0CALL-13', code: '_', x: 0.5, y: 0.86, at: 0.32 },
  { call: 'N1CALL-9', code: '>', x: 0.62, y: 0.56, at: 0.55 },
];

// In parts of the stage's width and height, like the stations' places.
const LAND = 'M0,0.62 C0.3,0.5 0.55,0.85 1,0.7 L1,1 L0,1 Z';
const RIVER = 'M0,0.12 C0.25,0.3 0.5,0.05 1,0.4';
const ROAD = 'M0,0.45 C0.3,0.38 0.6,0.55 1,0.42';
const TRAIL = 'M0.02,0.8 L0.14,0.74 L0.26,0.72 L0.36,0.62 L0.5,0.6 L0.62,0.56';
/** The trail ends where the car shows up. */
const TRAIL_WIDTH = 0.62;

/** A car draws its trail on a map while stations pop up around it. */
export function MapStage({ running }: StageProps) {
  const [size, setSize] = useState<Size | null>(null);
  const clock = sceneClock(LOOP_MS, running);
  return (
    <View style={StyleSheet.absoluteFill} onLayout={({ nativeEvent }) => setSize(nativeEvent.layout)}>
      {size && (
        <>
          <Land {...size} />
          <Trail {...size} clock={clock} />
          {STATIONS.map((station) => (
            <MapMark key={station.call} station={station} size={size} clock={clock} />
          ))}
        </>
      )}
    </View>
  );
}

/**
 * Multiplies each pair by the size: on a stage of 300 by 200, "0.5,0.6" becomes "150,120". Pairs
 * have to be written with a bare comma and without signs, and a path command that takes a single
 * number would stay unscaled.
 */
function scaled(path: string, { width, height }: Size): string {
  return path.replace(/([\d.]+),([\d.]+)/g, (_, x, y) => `${x * width},${y * height}`);
}

function Land(size: Size) {
  const { colors, stateColors } = useTheme();
  return (
    <Svg {...size} style={StyleSheet.absoluteFill}>
      <Rect {...size} fill={colors.surfaceSunken} />
      <Path d={scaled(LAND, size)} fill={colors.neutral100} />
      <Path d={scaled(RIVER, size)} fill="none" stroke={stateColors.sent} strokeWidth={6} strokeOpacity={0.55} />
      <Path d={scaled(ROAD, size)} fill="none" stroke={colors.neutral500} strokeWidth={0.8} strokeOpacity={0.5} />
    </Svg>
  );
}

/** It is uncovered from the left: a window moves over it while it stays where it is. */
function Trail({ clock, ...size }: Size & { readonly clock: LoopClock }) {
  const styles = useStyles();
  const { colors } = useTheme();
  // On a stage 300 wide the window is 186 wide. It moves from -186 to 0 while its content moves
  // from 186 to 0, so that the two cancel out. With the window at -93 the drawing is still in its
  // place and can be seen as far as 93. Both need the same clock and the same span, or the trail
  // would slide.
  const width = TRAIL_WIDTH * size.width;
  return (
    <LoopingView
      clock={clock}
      moves={{ to: 'right', by: during(-width, 0, [0.08, 0.55]) }}
      style={[styles.trail, { width, height: size.height }]}
    >
      <LoopingView clock={clock} moves={{ to: 'right', by: during(width, 0, [0.08, 0.55]) }}>
        <Svg {...size}>
          <Path
            d={scaled(TRAIL, size)}
            fill="none"
            stroke={colors.brand500}
            strokeWidth={2.5}
            strokeLinecap="round"
            strokeLinejoin="round"
          />
        </Svg>
      </LoopingView>
    </LoopingView>
  );
}

interface MapMarkProps {
  readonly station: MapStation;
  readonly size: Size;
  readonly clock: LoopClock;
}

function MapMark({ station: { call, code, x, y, at }, size, clock }: MapMarkProps) {
  const styles = useStyles();
  // Grows past its full size and settles. For the station at 0.55 the peak of 1.18 comes at 0.6
  // and the rest at 0.63; the fading in is over before, at 0.58.
  const popping: Track = [
    [0, 0.3],
    [at, 0.3],
    [at + 0.05, 1.18],
    [at + 0.08, 1],
    [1, 1],
  ];
  // Half the symbol is taken off so that its middle, and not that of symbol and text, marks the
  // place. At 300 by 200 the car gets left 186 - 11 = 175 and top 112 - 11 = 101.
  const place = { left: x * size.width - SYMBOL / 2, top: y * size.height - SYMBOL / 2 };
  return (
    <LoopingView clock={clock} opacity={during(0, 1, [at, at + 0.03])} scale={popping} style={[styles.mark, place]}>
      <SymbolGlyph code={code} size={SYMBOL} />
      <Text numberOfLines={1} style={styles.call}>
        {call}
      </Text>
    </LoopingView>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  trail: { position: 'absolute', left: 0, top: 0, overflow: 'hidden' },
  mark: { position: 'absolute', flexDirection: 'row', alignItems: 'center', gap: 3 },
  call: { fontFamily: fonts.mono, fontSize: 9, color: colors.text },
}));
