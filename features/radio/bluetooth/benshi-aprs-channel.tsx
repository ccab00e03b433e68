/*
 * Shows on which channel a connected radio carries APRS and lets the user move it. The section
 * appears once the device's name yields a known model and the link to the radio is open; it then
 * reads the radio and stays hidden until the answer is there. A choice in the sheet either moves
 * APRS on the radio or, if it is there already, is just remembered. The radio's answer replaces
 * the reading, and the card is drawn wholly from that reading.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Channel } from '../../../links/channels/channel';
import { benshiModelOf } from '../../../links/radios/benshi-link';
import {
  type BenshiMemory,
  type BenshiRadioReading,
  describeChannel,
  formatMhz,
  isAprsFrequency,
} from '../../../links/radios/benshi-radio';
import { useSnapshotPart } from '../../../seam/use-snapshot';
import {
  GroupBody,
  IconRadio,
  makeStyles,
  SectionHeading,
  SettingsGroup,
  Touchable,
  useShared,
  useTheme,
} from '../../../ui';
import { BenshiMemorySheet, memoryDigits } from './benshi-memory-sheet';

interface BenshiAprsChannelProps {
  readonly channel: Channel;
  /** What the channel's device is called. */
  readonly deviceName: string;
}

/** On which of its channels the radio carries APRS. Shown for radios that can be asked, while they are connected. */
export function BenshiAprsChannel({ channel, deviceName }: BenshiAprsChannelProps) {
  const { radioControl } = useStation();
  // Undefined while the radio has no open link. Its value goes into the key below, so a new
  // opening discards the old reading, problem and saving flag, and reads again.
  const opening = useSnapshotPart(radioControl.radios, (radios) => radios[channel.id]);
  const model = benshiModelOf(deviceName);
  if (model === null || opening === undefined) return null;
  // What was read over one link, or of another model, says nothing about this one.
  return <AprsOnRadio key={`${opening} ${model}`} channel={channel} />;
}

function AprsOnRadio({ channel }: { readonly channel: Channel }) {
  const t = useT();
  const { radioControl } = useStation();
  const [reading, setReading] = useState<BenshiRadioReading | null>(null);
  const [isChoosing, setChoosing] = useState(false);
  const [isSaving, setSaving] = useState(false);
  // Why the last move failed. It is cleared when the next move starts and stays null after a
  // success.
  const [problem, setProblem] = useState<'not-taken' | 'no-answer' | null>(null);
  const { id } = channel;

  // Reads again if the channel's id changes. Should the read fail, `reading` stays null, the
  // section stays hidden and the error goes to `detached`.
  useEffect(() => {
    detached('channel.benshiRead', radioControl.read(id).then(setReading));
  }, [radioControl, id]);

  // Null stands for the radio's main channel. The card keeps showing the old reading until the
  // radio has answered, and also after a refusal, so it doesn't claim a move that didn't happen.
  async function move(memory: BenshiMemory | null) {
    setSaving(true);
    setProblem(null);
    try {
      const change = await radioControl.moveAprs(id, memory);
      if (change.kind === 'taken') setReading(change.reading);
      else setProblem(change.kind);
    } finally {
      // Also runs when the call rejects, or the card would stay disabled.
      setSaving(false);
    }
  }

  function choose(memory: BenshiMemory | null) {
    setChoosing(false);
    // Null on both sides means the main channel, and the fallback turns the undefined of a missing
    // memory into that null. With APRS on memory 5, choosing 5 is just remembered, while choosing
    // 6 or the main channel starts a move.
    const isThere = (memory?.number ?? null) === reading?.aprs.memory;
    if (isThere) detached('channel.benshiRemember', radioControl.remember(id, memory));
    else detached('channel.benshiAprs', move(memory));
  }

  if (!reading) return null;
  return (
    <>
      <SectionHeading
        label={t('channel.benshi.section')}
        info={{
          placement: 'channel.benshiAprs',
          docs: 'bluetooth-kiss-tnc#which-channel-aprs-goes-out-on',
          text: [
            `${t('channel.benshi.main')}: ${t('channel.benshi.mainHelp')}`,
            `${t('channel.benshi.memory')}: ${t('channel.benshi.memoryHelp')}`,
            t('channel.benshi.help'),
          ].join('\n\n'),
        }}
      />
      <AprsChannelCard reading={reading} isSaving={isSaving} problem={problem} onPress={() => setChoosing(true)} />
      <BenshiMemorySheet
        visible={isChoosing}
        channelId={id}
        reading={reading}
        onChoose={choose}
        onClose={() => setChoosing(false)}
      />
    </>
  );
}

interface AprsChannelCardProps {
  readonly reading: BenshiRadioReading;
  readonly isSaving: boolean;
  readonly problem: 'not-taken' | 'no-answer' | null;
  readonly onPress: () => void;
}

/**
 * With a memory in use, the card shows its number and its name, or a numbered title if the name is
 * empty, and adds the main channel as a row below. Without one, the main channel is the title
 * itself. The warning about the frequency and the problem of the last move are independent and can
 * appear together.
 */
function AprsChannelCard({ reading, isSaving, problem, onPress }: AprsChannelCardProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { memory, channel, active } = reading.aprs;
  // The channel that really carries APRS: the active one if no memory is set, otherwise the
  // memory's own. The frequency line and the check for an APRS frequency both use it, and both are
  // left out when it is missing.
  const used = memory === null ? active : channel;

  // The main channel is described in full, since the title above it says only that it is the main
  // one. A memory is already named there, so its frequency is enough.
  function usedFrequency(): string | null {
    if (!used) return null;
    return memory === null
      ? t('channel.benshi.now', { channel: describeChannel(used) })
      : t('channel.benshi.mhz', { frequency: formatMhz(used.frequencyHz) });
  }

  return (
    <SettingsGroup>
      <Touchable
        role="button"
        aria-label={t('channel.benshi.changeA11y')}
        disabled={isSaving}
        onPress={onPress}
        style={shared.groupRow}
      >
        <View style={shared.leadingBox}>
          {memory === null ? <IconRadio size={18} /> : <Text style={type.bodyStrong}>{memoryDigits(memory)}</Text>}
        </View>
        <View style={shared.rowText}>
          <Text numberOfLines={1} style={type.bodyStrong}>
            {memory === null
              ? t('channel.benshi.main')
              : channel?.name || t('channel.benshi.memoryNumber', { number: memory })}
          </Text>
          {used && <Text style={shared.mono}>{usedFrequency()}</Text>}
        </View>
        <View style={shared.smallButton}>
          <Text style={shared.smallButtonText}>{t(isSaving ? 'channel.benshi.saving' : 'channel.benshi.change')}</Text>
        </View>
      </Touchable>
      {used && !isAprsFrequency(used.frequencyHz) && (
        <Problem text={t('channel.benshi.notAprs', { frequency: formatMhz(used.frequencyHz) })} />
      )}
      {problem && <Problem text={t(problem === 'not-taken' ? 'channel.benshi.notTaken' : 'channel.benshi.noAnswer')} />}
      {memory !== null && active && (
        <GroupBody>
          <View style={styles.main}>
            <Text style={type.secondary}>{t('channel.benshi.main')}</Text>
            <Text style={shared.mono}>{describeChannel(active)}</Text>
          </View>
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

/**
 * The alert role lets screen readers announce the text when it appears, for instance after a move
 * that the radio didn't take.
 */
function Problem({ text }: { readonly text: string }) {
  const shared = useShared();
  return (
    <GroupBody>
      <Text role="alert" style={shared.errorText}>
        {text}
      </Text>
    </GroupBody>
  );
}

/**
 * Label and channel sit at opposite ends of the row, and a long channel description wraps below
 * the label.
 */
const useStyles = makeStyles(() => ({
  main: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
}));
