/*
 * Shows the hops of a packet as a list, with a dot that glides down it, and two tabs to choose
 * between going by radio and by internet alone. The chosen tab decides which rows the packet
 * visits. The rows report their heights as they are laid out, and once all are known their centres
 * are worked out and the timed journey starts. The journey counts only the visited hops, so its
 * moments are translated into rows before the dot is placed and the nodes are lit.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import { GlidingView } from '../../native/gliding-view';
import {
  type Icon,
  IconDigipeater,
  IconGlobe,
  IconIgate,
  IconMap,
  IconPhone,
  IconRadio,
  makeStyles,
  radius,
  space,
  Touchable,
  useMotion,
  useTheme,
} from '../../ui';
import { GLIDE_MS, type JourneyMoment, playJourney } from './packet-journey';
import { StepFrame, StepTitle } from './step-kit';

interface Hop {
  readonly icon: Icon;
  readonly name: MessageKey;
  readonly what: MessageKey;
  /** Only a packet that goes by radio comes by here. */
  readonly rfOnly?: boolean;
}

/**
 * The styles' left values depend on these. The middle of a node lies at 34 / 2 = 17, so the rail,
 * 2 wide, starts at 16 and the dot, 10 wide, at 12.
 */
const NODE = 34;
const DOT = 10;
/**
 * Serves both the list's style and centresOf, whose sums hold only while the two agree.
 */
const GAP = 16;

/**
 * Gives the same five rows either way, so that the list doesn't jump when the tab changes: only
 * the first row's icon and text differ. The names serve as React keys and must stay distinct.
 */
function pathOf(withRadio: boolean): readonly Hop[] {
  return [
    {
      icon: withRadio ? IconRadio : IconPhone,
      name: 'onboarding.how.you',
      what: withRadio ? 'onboarding.how.youRadioWhat' : 'onboarding.how.youInternetWhat',
    },
    { icon: IconDigipeater, name: 'onboarding.how.digipeater', what: 'onboarding.how.digipeaterWhat', rfOnly: true },
    { icon: IconIgate, name: 'onboarding.how.igate', what: 'onboarding.how.igateWhat', rfOnly: true },
    { icon: IconGlobe, name: 'onboarding.how.aprsIs', what: 'onboarding.how.aprsIsWhat' },
    { icon: IconMap, name: 'onboarding.how.everyone', what: 'onboarding.how.everyoneWhat' },
  ];
}

/** Shows how a packet gets from the user to everyone else. */
export function HowItWorksStep() {
  const styles = useStyles();
  const t = useT();
  const [withRadio, setWithRadio] = useState(true);
  return (
    <StepFrame>
      <StepTitle>{t('onboarding.how.title')}</StepTitle>
      <View role="tablist" style={styles.tabs}>
        <Tab label={t('onboarding.how.withRadio')} chosen={withRadio} onPress={() => setWithRadio(true)} />
        <Tab label={t('onboarding.how.withoutRadio')} chosen={!withRadio} onPress={() => setWithRadio(false)} />
      </View>
      <PacketPath withRadio={withRadio} />
    </StepFrame>
  );
}

interface TabProps {
  readonly label: string;
  readonly chosen: boolean;
  readonly onPress: () => void;
}

/**
 * A press on the tab that is chosen already sets the same state again, so the journey isn't
 * restarted.
 */
function Tab({ label, chosen, onPress }: TabProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <Touchable role="tab" aria-selected={chosen} onPress={onPress} style={[styles.tab, chosen && styles.tabChosen]}>
      <Text style={[type.bodyStrong, chosen && styles.tabTextChosen]}>{label}</Text>
    </Touchable>
  );
}

function PacketPath({ withRadio }: { readonly withRadio: boolean }) {
  const styles = useStyles();
  const motion = useMotion();
  const hops = pathOf(withRadio);
  // The rows that the packet visits, as indexes into hops: 0 to 4 by radio, but 0, 3 and 4
  // without. The journey counts in this list, so its hop 1 is row 3 when there is no radio.
  const taken = hops.flatMap(({ rfOnly }, index) => (withRadio || !rfOnly ? [index] : []));
  const [heights, setHeights] = useState<Readonly<Record<number, number>>>({});
  const centres = centresOf(hops.map((_, index) => heights[index]));
  // The centres go in as one string because an effect compares its dependencies by identity. The
  // array is new at each render and would restart the journey every time, while equal strings are
  // equal.
  const moment = useJourney(taken.length, motion, centres.join());

  // A height that hasn't changed gives back the same object, so that React has nothing to render
  // again.
  function measure(index: number, height: number) {
    setHeights((before) => (before[index] === height ? before : { ...before, [index]: height }));
  }

  // The fallback is for the change from five visited hops to three: the old journey's moment may
  // still say 4, which the new list doesn't have, until the new one reports.
  const at = taken[moment.at] ?? 0;
  const first = centres[0] ?? 0;
  return (
    <View>
      {centres.length > 0 && (
        <>
          <View style={[styles.rail, { top: first, height: Math.max(0, (centres.at(-1) ?? 0) - first) }]} />
          <GlidingView y={(centres[at] ?? 0) - DOT / 2} glideMs={moment.glides ? GLIDE_MS : 0} style={styles.dot} />
        </>
      )}
      <View role="list" style={styles.hops}>
        {hops.map((hop, index) => (
          <HopRow
            key={hop.name}
            hop={hop}
            taken={taken.includes(index)}
            lit={taken.includes(index) && taken.indexOf(index) <= moment.lit}
            onHeight={(height) => measure(index, height)}
          />
        ))}
      </View>
    </View>
  );
}

/** Where the middle of each row lies; nothing until all have been laid out. A row is not told when one above it grows. */
function centresOf(heights: readonly (number | undefined)[]): readonly number[] {
  // Adds up heights and gaps from the top. Rows of 40 and 60 have their centres at 20 and at 40 +
  // 16 + 30 = 86. The default of 0 is there for the type alone, as a missing height has led to the
  // empty list before.
  let top = 0;
  return heights.includes(undefined)
    ? []
    : heights.map((height = 0) => {
        const centre = top + height / 2;
        top += height + GAP;
        return centre;
      });
}

/** Begins anew whenever the path changes. Without animations the packet has arrived. */
function useJourney(hops: number, motion: boolean, centres: string): JourneyMoment {
  const [moment, setMoment] = useState<JourneyMoment>({ at: 0, lit: 0, glides: false });
  useEffect(() => {
    // An empty string means that some row hasn't been measured yet. What playJourney returns stops
    // it, and serves as the effect's cleanup, so that two journeys never move the dot at once.
    if (motion && centres !== '') return playJourney(hops, setMoment);
  }, [hops, motion, centres]);
  // Without animations the state is passed over, as it may hold a moment from halfway. For three
  // hops this gives 2 and 2: the dot is at the last one and all visited nodes are lit.
  return motion ? moment : { at: hops - 1, lit: hops - 1, glides: false };
}

interface HopRowProps {
  readonly hop: Hop;
  /**
   * A row that is passed by is dimmed but stays in the list, and still reports its height, since
   * the centres of the rows below are reckoned from it.
   */
  readonly taken: boolean;
  readonly lit: boolean;
  readonly onHeight: (height: number) => void;
}

function HopRow({ hop: { icon: HopIcon, name, what }, taken, lit, onHeight }: HopRowProps) {
  const styles = useStyles();
  const { type, colors } = useTheme();
  const t = useT();
  return (
    <View
      role="listitem"
      onLayout={({ nativeEvent }) => onHeight(nativeEvent.layout.height)}
      style={[styles.hop, !taken && styles.passedBy]}
    >
      <View style={[styles.node, lit && styles.nodeLit]}>
        <HopIcon size={18} strokeWidth={2} color={lit ? colors.brand600 : colors.neutral600} />
      </View>
      <View style={styles.words}>
        <Text style={type.bodyStrong}>{t(name)}</Text>
        <Text style={type.caption}>{t(what)}</Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  tabs: {
    flexDirection: 'row',
    gap: 4,
    padding: 4,
    marginBottom: space[6],
    borderRadius: radius.control,
    backgroundColor: colors.surfaceSunken,
  },
  tab: { flex: 1, alignItems: 'center', paddingVertical: 9, borderRadius: radius.control - 4 },
  tabChosen: { backgroundColor: colors.brand500 },
  tabTextChosen: { color: colors.onBrand },
  rail: { position: 'absolute', left: 16, width: 2, backgroundColor: colors.neutral300 },
  dot: {
    position: 'absolute',
    left: 12,
    top: 0,
    width: DOT,
    height: DOT,
    borderRadius: DOT / 2,
    backgroundColor: colors.brand500,
  },
  hops: { gap: GAP },
  hop: { flexDirection: 'row', alignItems: 'center', gap: space[3] },
  passedBy: { opacity: 0.3 },
  node: {
    width: NODE,
    height: NODE,
    borderRadius: NODE / 2,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderColor: colors.neutral300,
    backgroundColor: colors.surfaceRaised,
  },
  nodeLit: { borderColor: colors.brand500, backgroundColor: colors.brand100 },
  words: { flex: 1 },
}));
