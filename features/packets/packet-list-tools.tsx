/*
 * Holds the parts above the packet list: the header with the receive rate, the chips that narrow
 * the list, the export button and the button that opens the composer. Header and composer button
 * fetch what they need themselves. The chips keep no state and report each press to their caller,
 * whose next props show the result. The export button keeps only whether it is writing, and hands
 * its outcome to the caller as a note, so that the text can stand elsewhere on the screen.
 */
import { type Href, useRouter } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue, useLinkStatusValue, usePackets } from '../../engine/use-engine';
import { asError } from '../../foundation/as-error';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import { type ReceiveHealth, receiveHealth } from '../../links/receive-health';
import { type StoredPacket, serializePacketLog } from '../../storage';
import {
  IconCheck,
  IconPlus,
  makeStyles,
  radius,
  SmallButton,
  TabHeader,
  Touchable,
  useShared,
  useTheme,
} from '../../ui';
import { HeaderTools } from './header-tools';
import type { QuickFilter } from './listed-packets';
import { captureFileName } from './log/capture-file-name';
import { writeCaptureToFolder } from './log/packet-capture';

/**
 * One text key for each state but live, where the rate stands instead. The satisfies clause makes
 * a state that is added to ReceiveHealth a type error here until it has a text, and as const keeps
 * the keys literal for t.
 */
const NOT_LIVE = {
  stale: 'packets.stale',
  reconnecting: 'packets.reconnecting',
  offline: 'packets.notReceiving',
} as const satisfies Record<Exclude<ReceiveHealth, 'live'>, string>;

export function PacketsHeader({ stacked }: { readonly stacked: boolean }) {
  const t = useT();
  const health = useLinkStatusValue(({ transports }) => receiveHealth(transports));
  const { packetsLastTenMinutes } = usePackets();
  // The average for one minute. 47 packets in ten minutes show as 4.7; from ten a minute on the
  // decimal is dropped, so 123 packets show as 12.
  const rate = packetsLastTenMinutes / 10;
  const meta = health === 'live' ? t('packets.rate', { rate: rate.toFixed(rate >= 10 ? 0 : 1) }) : t(NOT_LIVE[health]);
  return (
    <TabHeader title={t('packets.title')} meta={meta} stacked={stacked}>
      <HeaderTools />
    </TabHeader>
  );
}

interface QuickFilterChipsProps {
  readonly offered: readonly QuickFilter[];
  readonly chosen: QuickFilter;
  readonly onChoose: (filter: QuickFilter) => void;
  /** Null while no packet has copies. */
  readonly everyCopy: boolean | null;
  readonly onEveryCopy: (on: boolean) => void;
}

/**
 * With everyCopy null the switch goes together with its divider. False is not the same as null:
 * the switch then stays, unticked, so that it can be turned on again.
 */
export function QuickFilterChips({ offered, chosen, onChoose, everyCopy, onEveryCopy }: QuickFilterChipsProps) {
  const styles = useStyles();
  const shared = useShared();
  const { colors } = useTheme();
  const t = useT();
  return (
    <View style={styles.chips}>
      {offered.map((filter) => {
        const selected = filter === chosen;
        return (
          <Touchable
            key={filter}
            role="button"
            aria-selected={selected}
            onPress={() => onChoose(filter)}
            style={[shared.chip, styles.chip, selected && shared.chipActive]}
          >
            <Text style={[shared.chipText, selected && shared.chipTextActive]}>{t(`packets.filter.${filter}`)}</Text>
          </Touchable>
        );
      })}
      {everyCopy !== null && (
        <View style={styles.switch}>
          <View style={styles.divider} />
          <Touchable
            role="switch"
            aria-checked={everyCopy}
            onPress={() => onEveryCopy(!everyCopy)}
            style={[shared.chip, styles.chip, styles.everyCopy]}
          >
            {everyCopy && <IconCheck size={11} color={colors.neutral700} />}
            <Text style={shared.chipText}>{t('packets.everyCopy')}</Text>
          </Touchable>
        </View>
      )}
    </View>
  );
}

interface ExportButtonProps {
  readonly packets: readonly StoredPacket[];
  /** Told what became of it. */
  readonly onNote: (note: string | null) => void;
}

/** Writes the packets that the filters leave to a file. */
export function ExportButton({ packets, onNote }: ExportButtonProps) {
  const t = useT();
  const callsign = useEngineValue(({ config }) => config.callsign);
  const [writing, setWriting] = useState(false);

  // Clears the earlier note first, so that an old outcome doesn't stand there during a new write.
  // Whatever writePackets throws becomes a note too, and the finally block frees the button after
  // success, cancelling and failure alike.
  async function write() {
    setWriting(true);
    onNote(null);
    try {
      onNote(await writePackets());
    } catch (error) {
      onNote(t('packets.exportFailed', { error: asError(error).message }));
    } finally {
      setWriting(false);
    }
  }

  // Gives the note to show, or null when the operator cancelled. An error that the writer reports
  // in its result and one that it throws end in the same text, the first here and the second in
  // write.
  async function writePackets(): Promise<string | null> {
    // Taken once, so that the file name and the log inside it carry the same moment.
    const now = timeOfDay();
    const proposed = captureFileName(now, callsign, 'filtered');
    const text = serializePacketLog(packets, { now });
    // The log is already one finished string, so the producer appends it in a single piece.
    const { canceled, error, downloaded, fileName } = await writeCaptureToFolder(proposed, (append) => append(text));
    if (canceled) return null;
    if (error !== null) return t('packets.exportFailed', { error });
    // Counts the same array that was serialized. Packets that arrive during the write come with a
    // later render and don't change this number.
    const count = packets.length.toLocaleString();
    return t(downloaded ? 'packets.exportDownloaded' : 'packets.exportWrote', { count, name: fileName ?? proposed });
  }

  // Disabled during a write, so that a second press can't start another one beside it, and with an
  // empty list, which would give a file without packets.
  return (
    <SmallButton
      label={t(writing ? 'packets.writing' : 'packets.export')}
      spoken={t('packets.exportA11y')}
      disabled={writing || packets.length === 0}
      onPress={() => void write()}
    />
  );
}

export function ComposeButton() {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  return (
    <Touchable
      role="button"
      aria-label={t('composer.newA11y')}
      scaleTo={0.9}
      onPress={() => router.push('/packet-composer' as Href)}
      style={styles.compose}
    >
      <IconPlus size={20} />
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 5 },
  // On most phones they fit into one line.
  chip: { paddingHorizontal: 11 },
  switch: { flexDirection: 'row', alignItems: 'center', gap: 7 },
  divider: { width: 1, height: 20, marginLeft: 2, backgroundColor: colors.border },
  everyCopy: { flexDirection: 'row', gap: 5 },
  compose: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.control,
    backgroundColor: colors.brand500,
  },
}));
