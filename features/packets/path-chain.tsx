/*
 * Draws the way of a packet as a wrapping row of pills joined by arrows. The path text is split
 * into hops, each hop becomes a chip whose look follows its kind, and `Steps` puts an arrow before
 * every node but the first. The full chain adds the source in front and the gateway and our own
 * channels behind; the short row shows the hops alone. All pills end in `StationNode`, which makes
 * a link of those that have a callsign.
 */
import { type Href, useRouter } from 'expo-router';
import { Children, isValidElement, type ReactNode } from 'react';
import { Text, View } from 'react-native';
import { hopIsStation, type PathHop, pathHops } from '../../core';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  fonts,
  IconArrowRight,
  IconDigipeat,
  IconGlobe,
  IconRadioWaves,
  makeStyles,
  radius,
  Touchable,
  useTheme,
} from '../../ui';

/** The way by which a packet came to us, or left. */
export interface ChainLink {
  /**
   * Serves as the React key, so it must differ between the links of one chain.
   */
  readonly id: string;
  /** The channel's name. */
  readonly label: string;
  /**
   * Picks the globe instead of the radio waves; the wording doesn't depend on it.
   */
  readonly internet: boolean;
  /** In the place of what is said of a channel. */
  readonly text?: string;
}

export interface PathChainProps {
  readonly source: string;
  readonly path: string;
  /**
   * Gets a node of its own only if no hop bears the same name, or the station would stand in the
   * chain twice.
   */
  readonly igate: string | null;
  /**
   * Each link becomes a node at the end, in the order given.
   */
  readonly links: readonly ChainLink[];
  /**
   * Turns the wording at the channels from arrived to sent. The order of the nodes stays the same,
   * and a link's own `text` goes before both.
   */
  readonly sent?: boolean;
}

/** The way that a packet took, station by station. */
export function PathChain({ source, path, igate, links, sent = false }: PathChainProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const hops = pathHops(path);
  return (
    <View style={styles.chain}>
      <Steps>
        <StationNode callsign={source} look="source">
          <Text style={styles.text}>{source}</Text>
        </StationNode>
        {hopNodes(hops)}
        {igate && !hops.some(({ name }) => name === igate) && (
          <StationNode callsign={igate} look="outlined">
            <IconGlobe />
            <Text style={styles.text}>{`${igate} → IS`}</Text>
          </StationNode>
        )}
        {links.map(({ id, label, internet, text }) => (
          <StationNode key={id} callsign={null} look="here">
            {internet ? <IconGlobe color={colors.bg} /> : <IconRadioWaves color={colors.bg} />}
            <Text style={[styles.text, styles.hereText]}>
              {text ?? t(sent ? 'packetDetail.sentFrom' : 'packetDetail.arrivedAt', { channel: label })}
            </Text>
          </StationNode>
        ))}
      </Steps>
    </View>
  );
}

/** The same without its ends: the hops alone. */
export function PathRow({ path }: { readonly path: string }) {
  return (
    <View style={useStyles().chain}>
      <Steps>{hopNodes(pathHops(path))}</Steps>
    </View>
  );
}

/**
 * A plain function and not a component, because `Steps` has to see each chip as a child of its
 * own. Behind a component, all hops would count as one node, without arrows between them and
 * without a `hop` to read.
 */
function hopNodes(hops: readonly PathHop[]): ReactNode {
  // biome-ignore lint/suspicious/noArrayIndexKey: a path may name a hop twice
  return hops.map((hop, index) => <PathChip key={index} hop={hop} />);
}

/** Keeps each node and the arrow that leads to it in one piece when the chain wraps. */
function Steps({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  const { colors } = useTheme();
  // `toArray` flattens the lists of hops and links and drops the `false` left by an absent
  // gateway, so the index counts only nodes that are drawn and no arrow leads to nothing.
  return Children.toArray(children).map((node, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the chain of a packet doesn't change
    <View key={index} style={styles.step}>
      {index > 0 && <IconArrowRight size={12} color={isRepeating(node) ? colors.text : colors.neutral500} />}
      {node}
    </View>
  ));
}

/** The packet really went this way. */
function isRepeating(node: ReactNode): boolean {
  // Looks at the element's props before it is rendered, so it works only while the chip is a
  // direct child and its prop is called `hop`. The source, gateway and channel nodes have none and
  // get the pale arrow. With a used hop followed by an unused one, the first arrow is dark and the
  // second pale.
  return isValidElement<Partial<PathChipProps>>(node) && node.props.hop?.kind === 'used';
}

interface PathChipProps {
  readonly hop: PathHop;
}

function PathChip({ hop }: PathChipProps) {
  const styles = useStyles();
  const { stateColors } = useTheme();
  const t = useT();
  const { name, kind } = hop;
  // Not every hop names a station; one that doesn't is drawn without a link.
  const callsign = hopIsStation(hop) ? name : null;
  switch (kind) {
    case 'used':
      return (
        <StationNode callsign={callsign} look="repeated">
          <IconDigipeat size={12} color={stateColors.repeatedInk} />
          <Text style={[styles.text, styles.repeatedText]}>{name}</Text>
        </StationNode>
      );
    case 'internet':
      return (
        <StationNode callsign={callsign} look="outlined">
          <IconGlobe />
          <Text style={styles.text}>{name}</Text>
        </StationNode>
      );
    // Kinds other than `used` and `internet` are never links, even where the name is a station's.
    // `unused` has its own word, and whatever else comes here is called used up.
    default:
      return (
        <StationNode callsign={null} look="outlined">
          <Text style={[styles.text, styles.muted]}>
            {`${name} ${t(kind === 'unused' ? 'packetDetail.unused' : 'packetDetail.usedUp')}`}
          </Text>
        </StationNode>
      );
  }
}

interface StationNodeProps {
  /** Null for what has no page of its own. */
  readonly callsign: string | null;
  /**
   * Also the key of the style below, so a new look needs an entry of the same name there.
   */
  readonly look: 'source' | 'repeated' | 'outlined' | 'here';
  readonly children: ReactNode;
}

function StationNode({ callsign, look, children }: StationNodeProps) {
  const styles = useStyles();
  const t = useT();
  // Has to stay above the early return: hooks must run in the same order if `callsign` changes
  // between null and a name.
  const router = useRouter();
  if (callsign === null) return <View style={[styles.node, styles[look]]}>{children}</View>;
  return (
    <Touchable
      role="link"
      aria-label={t('callsign.openStationA11y', { callsign })}
      onPress={() => router.push(`/station/${encodeURIComponent(callsign)}` as Href)}
      style={[styles.node, styles[look]]}
    >
      {children}
    </Touchable>
  );
}

/**
 * Every node has a border, transparent unless outlined, so that all looks are equally high.
 * `maxWidth` on the step and `flexShrink` on node and text let a long name shrink into the line
 * instead of running out of it.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  chain: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
  step: { flexDirection: 'row', alignItems: 'center', gap: 6, maxWidth: '100%' },
  node: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    flexShrink: 1,
    minHeight: 26,
    paddingHorizontal: 9,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: 'transparent',
  },
  source: { backgroundColor: colors.fieldSource },
  repeated: { backgroundColor: stateColors.repeatedSubtle },
  outlined: { borderColor: colors.border },
  here: { backgroundColor: colors.text },
  text: { flexShrink: 1, fontFamily: fonts.monoSemi, fontSize: 11, color: colors.text },
  repeatedText: { color: stateColors.repeatedInk },
  muted: type.data,
  hereText: { color: colors.bg },
}));
