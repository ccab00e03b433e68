import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { decodeWireText } from '../../../core';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { StoredPacket } from '../../../storage';
import { CopyButton, Group, IconChevron, makeStyles, Touchable, useClock } from '../../../ui';
import { brokenAtHops } from '../../packets/broken-at-hops';

type RawPacket = Pick<StoredPacket, 'id' | 'raw' | 'receivedAt'>;

interface RawPacketListProps<Packet extends RawPacket> {
  readonly packets: readonly Packet[];
  readonly caption: string;
  /** Opens the packet's page unless given. */
  readonly onOpen?: (packet: Packet) => void;
}

/** Packets as they came, to be copied together or opened one by one. */
export function RawPacketList<Packet extends RawPacket>({ packets, caption, onOpen }: RawPacketListProps<Packet>) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const { dayClock } = useClock();
  if (packets.length === 0) return <Text style={styles.none}>{t('station.recentPackets.none')}</Text>;
  const lines = packets.map(({ raw }) => decodeWireText(raw));
  const open = onOpen ?? (({ id }: Packet) => router.push(`/packet/${id}`));
  return (
    <View>
      <View style={styles.head}>
        <Text style={styles.caption}>{caption}</Text>
        <CopyButton text={lines.join('\n')} />
      </View>
      <Group style={styles.card}>
        {packets.map((packet, index) => (
          <Touchable
            key={packet.id}
            role="link"
            accessibilityHint={t('station.raw.hint')}
            scaleTo={1}
            onPress={() => open(packet)}
            style={({ pressed }) => [styles.row, pressed && styles.pressed]}
          >
            <Text style={styles.time}>{dayClock(packet.receivedAt)}</Text>
            <Text numberOfLines={3} style={styles.line}>
              {brokenAtHops(lines[index] ?? '')}
            </Text>
            <IconChevron />
          </Touchable>
        ))}
      </Group>
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  none: { ...type.secondary, marginHorizontal: 20, marginVertical: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 10, marginHorizontal: 20, marginBottom: 8 },
  caption: { ...type.caption, flex: 1 },
  card: { marginHorizontal: 14, marginBottom: 10 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10, paddingVertical: 8 },
  pressed: { opacity: 0.6 },
  time: { ...type.packet, alignSelf: 'flex-start', color: colors.neutral700 },
  line: { ...type.packet, flex: 1, minWidth: 0, overflowWrap: 'anywhere' } as object,
}));
