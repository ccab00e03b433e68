/*
 * Shows the way a received message took, from its timeline down to the path of its stored packet.
 * InboundDetail needs only the message; the path, the way it was heard and the link to the
 * inspector depend on the packet still being there. PathTaken lays the source, the hops and the
 * gateway out as one chain, in which HopStep and the gateway entry both use Step for their arrow.
 */
import { type Href, useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import type { PathHop } from '../../../core';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Message, StoredPacket } from '../../../storage';
import {
  fonts,
  IconArrowRight,
  IconDigipeat,
  IconGlobe,
  IconRadioWaves,
  makeStyles,
  NavRow,
  radius,
  SectionHeading,
  useShared,
  useTheme,
} from '../../../ui';
import { hopsOf, inboundTimeline } from './message-timeline';
import { Timeline } from './timeline';

interface InboundDetailProps {
  readonly message: Message;
  /**
   * Null when the packet can't be had; a short note then takes the place of the path.
   */
  readonly packet: StoredPacket | null;
  /** Below the way that it took. */
  readonly children: ReactNode;
}

/** How a message got here. */
export function InboundDetail({ message, packet, children }: InboundDetailProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  // The timeline accepts a null packet, so it is drawn in either case. The children are too,
  // between the path and the inspector link.
  return (
    <>
      <View style={[shared.block, styles.road]}>
        <Timeline rows={inboundTimeline(message, packet, t)} />
      </View>
      {packet ? (
        <PathTaken packet={packet} />
      ) : (
        <Text style={[type.caption, styles.gone]}>{t('messageDetail.packetGone')}</Text>
      )}
      {children}
      {packet && (
        <NavRow title={t('messageDetail.openInspector')} onPress={() => router.push(`/packet/${packet.id}` as Href)} />
      )}
    </>
  );
}

function PathTaken({ packet }: { readonly packet: StoredPacket }) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Hops keep the order of this list. Source A with hops B and C and gateway D reads A → B → C → D
  // → IS. With no hops, a line below the chain says so, even if a gateway is named.
  const hops = hopsOf(packet);
  // The lower section goes by isLocalRF alone, not by the gateway: a packet heard by radio shows
  // the radio icon even when igate is set.
  return (
    <>
      <SectionHeading label={t('messageDetail.pathTaken')} />
      <View style={shared.block}>
        <View style={styles.chain}>
          <Text style={styles.station}>{packet.source}</Text>
          {hops.map((hop, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a path may name a hop twice
            <HopStep key={index} hop={hop} />
          ))}
          {packet.igate !== null && (
            <Step>
              <View style={styles.hop}>
                <IconGlobe />
                <Text style={styles.hopName}>{packet.igate} → IS</Text>
              </View>
            </Step>
          )}
        </View>
        {hops.length === 0 && <Text style={type.caption}>{t('messageDetail.noPath', { source: packet.source })}</Text>}
      </View>
      <SectionHeading label={t('messageDetail.heardVia')} />
      <View style={[shared.block, styles.heard]}>
        {packet.isLocalRF ? <IconRadioWaves size={16} /> : <IconGlobe size={16} />}
        <Text style={[type.secondary, shared.rowText]}>
          {t(packet.isLocalRF ? 'messageDetail.heardVia.rf' : 'messageDetail.heardVia.is')}
        </Text>
      </View>
    </>
  );
}

function HopStep({ hop: { name, kind } }: { readonly hop: PathHop }) {
  const styles = useStyles();
  const { stateColors } = useTheme();
  const t = useT();
  // Every kind other than used gets the plain chip and the suffix, so a new kind of hop would be
  // shown as unused until it is handled here.
  const used = kind === 'used';
  return (
    <Step>
      <View style={[styles.hop, used && styles.used]}>
        {used && <IconDigipeat color={stateColors.repeatedInk} />}
        <Text style={[styles.hopName, used && styles.usedName]}>
          {name}
          {!used && t('messageDetail.unusedSuffix')}
        </Text>
      </View>
    </Step>
  );
}

/**
 * Arrow and chip share one box, so when the chain wraps, an arrow moves to the next row together
 * with the hop it points to. The source stands outside a Step and therefore has no arrow before
 * it.
 */
function Step({ children }: { readonly children: ReactNode }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.step}>
      <IconArrowRight size={13} color={colors.neutral500} />
      {children}
    </View>
  );
}

/**
 * `used` and `usedName` hold colours only and are laid over `hop` and `hopName`. They have to come
 * later in the style lists, or the neutral border and text colour would win.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  road: { padding: 0 },
  gone: { marginHorizontal: 20, marginTop: 10 },
  chain: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 7 },
  station: type.callsign,
  step: { flexDirection: 'row', alignItems: 'center', gap: 7 },
  hop: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: radius.chip,
    borderWidth: 1,
    borderColor: colors.border,
  },
  hopName: { fontFamily: fonts.monoSemi, fontSize: 12, color: colors.neutral700 },
  used: { backgroundColor: stateColors.repeatedSubtle, borderColor: stateColors.repeated },
  usedName: { color: stateColors.repeatedInk },
  heard: { flexDirection: 'row', alignItems: 'center' },
}));
