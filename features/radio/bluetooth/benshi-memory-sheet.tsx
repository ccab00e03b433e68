/*
 * Draws the sheet in which a user picks where a radio carries APRS. The channel and the radio's
 * current reading are handed down unchanged to the main row and to the list of memories, and both
 * report a press through the same callback, with null for the main channel. The list asks the
 * station for the memories each time it mounts or its inputs change, and shows a note until an
 * answer comes. The sheet stores nothing about the choice itself: the marked row follows the
 * reading that the parent passes in.
 */
import { useCallback, useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useStation } from '../../../engine/use-station';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  type BenshiMemory,
  type BenshiRadioReading,
  describeChannel,
  formatMhz,
  isAprsFrequency,
} from '../../../links/radios/benshi-radio';
import { IconRadio, useShared, useTheme } from '../../../ui';
import { DeviceSheet, DeviceSheetNote, SheetOption } from './device-sheet';

/** As the radio shows the number of a memory. */
export function memoryDigits(number: number): string {
  // Pads to two digits and never cuts: 7 becomes "07", 12 stays "12" and 100 stays "100".
  return String(number).padStart(2, '0');
}

interface ChoiceProps {
  readonly channelId: string;
  readonly reading: BenshiRadioReading;
  /** With null for the channel that the radio is on. */
  readonly onChoose: (memory: BenshiMemory | null) => void;
}

interface BenshiMemorySheetProps extends ChoiceProps {
  readonly visible: boolean;
  readonly onClose: () => void;
}

/** Where the radio can carry APRS: its main channel, or one of its memories. */
export function BenshiMemorySheet({ visible, onClose, ...choice }: BenshiMemorySheetProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <DeviceSheet visible={visible} onClose={onClose} title={t('channel.benshi.sheetTitle')}>
      <MainChannel {...choice} />
      <Text style={[shared.heading, styles.memories]}>{t('channel.benshi.memories')}</Text>
      <Memories {...choice} />
      <Text style={[type.caption, styles.kept]}>{t('channel.benshi.kept')}</Text>
    </DeviceSheet>
  );
}

function MainChannel({ reading, onChoose }: ChoiceProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // A null memory means that APRS follows the main channel, so this row is then the marked one.
  // The active channel may be absent, in which case the caption leaves out its description.
  const { memory, active } = reading.aprs;
  return (
    <SheetOption chosen={memory === null} onPress={() => onChoose(null)}>
      <IconRadio size={20} />
      <View style={shared.rowText}>
        <Text style={type.bodyStrong}>{t('channel.benshi.main')}</Text>
        <Text style={type.caption}>
          {active ? t('channel.benshi.followsNow', { channel: describeChannel(active) }) : t('channel.benshi.follows')}
        </Text>
      </View>
    </SheetOption>
  );
}

function Memories({ channelId, reading, onChoose }: ChoiceProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { radioControl } = useStation();
  // One state holds either the list or the reason why there is none, so a stale list can't be
  // shown beside a waiting or failure note. The two words must be ruled out before the value is
  // used as an array.
  const [memories, setMemories] = useState<readonly BenshiMemory[] | 'reading' | 'failed'>('reading');
  const { memoryCount } = reading.info;

  // Serves both the first reading and the retry button. It goes back to 'reading' first, so that a
  // retry replaces the failure note at once.
  const read = useCallback(() => {
    setMemories('reading');
    // An answer of null or undefined counts as a failure just as a rejection does, while an empty
    // array passes through and gets a note of its own.
    radioControl.memories(channelId, memoryCount).then(
      (found) => setMemories(found ?? 'failed'),
      () => setMemories('failed'),
    );
  }, [radioControl, channelId, memoryCount]);
  // The identity of the callback changes with the channel, the memory count or the radio control,
  // and that is what makes the effect read again.
  useEffect(read, [read]);

  if (memories === 'reading') return <DeviceSheetNote text={t('channel.benshi.reading')} />;
  if (memories === 'failed') {
    return (
      <DeviceSheetNote
        text={t('channel.benshi.noAnswer')}
        button={{ label: t('channel.benshi.retry'), onPress: read }}
      />
    );
  }
  if (memories.length === 0) return <DeviceSheetNote text={t('channel.benshi.noMemories')} />;
  return memories.map((memory) => {
    // Rows are keyed and marked by the memory's number rather than its name, so two memories of
    // the same name stay apart.
    const { name, frequencyHz } = memory.channel;
    return (
      <SheetOption key={memory.number} chosen={memory.number === reading.aprs.memory} onPress={() => onChoose(memory)}>
        <Text style={shared.mono}>{memoryDigits(memory.number)}</Text>
        <Text numberOfLines={1} style={[type.bodyStrong, shared.rowText]}>
          {name}
        </Text>
        {isAprsFrequency(frequencyHz) && (
          <View style={shared.likelyTag}>
            <Text style={shared.likelyText}>{t('channel.benshi.aprsTag')}</Text>
          </View>
        )}
        <Text style={shared.mono}>{formatMhz(frequencyHz)}</Text>
      </SheetOption>
    );
  });
}

const styles = { memories: { marginHorizontal: 16 }, kept: { padding: 16 } } as const;
