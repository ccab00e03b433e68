/*
 * Draws a chip for every channel at once and one for each channel that can be chosen, and reports
 * a press as an edit instead of a finished list. The component keeps no selection of its own: what
 * is chosen comes in from the owner, which applies the edit to its newest list and passes the
 * result back. An empty list means every channel.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { beaconLinkChoices } from '../../../links/channels/channel';
import { GoneChannels, hapticSelect, makeStyles, radius, Touchable } from '../../../ui';

type ChannelIds = readonly string[];

/**
 * The edit is for storing and the count is for notes and reports. The count is worked out from the
 * list on screen, so it can differ from the stored result if that list has changed meanwhile.
 */
export interface ChannelsChange {
  /** Makes the next list of the newest one, which another window may have changed meanwhile. */
  readonly edit: (channelIds: ChannelIds) => ChannelIds;
  /** How many channels are named now, or "every" when they were all asked for. */
  readonly now: string;
}

interface ChannelChipsProps {
  /** What the channels are chosen for, for screen readers. */
  readonly label: string;
  /** None means every channel, also those to come. */
  readonly chosen: ChannelIds;
  readonly onChange: (change: ChannelsChange) => void;
}

/** Every channel, or those that are named. */
export function ChannelChips({ label, chosen, onChange }: ChannelChipsProps) {
  const styles = useStyles();
  const t = useT();
  const channels = useEngineValue(({ config }) => beaconLinkChoices(config.channels));

  // A press while every channel is chosen already changes nothing, so no edit is reported.
  function chooseEvery() {
    if (chosen.length > 0) onChange({ edit: () => [], now: 'every' });
  }

  // Whether to add or remove is settled by what the user saw when pressing. With "a" and "b"
  // chosen, a press on "b" makes the edit that removes "b" and the count "1". Removing the last
  // name leaves an empty list and the count "0"; "every" is reported only by the chip for all.
  function flip(id: string) {
    const edit = chosen.includes(id) ? without(id) : and(id);
    onChange({ edit, now: String(edit(chosen).length) });
  }

  return (
    <>
      <View role="group" aria-label={label} style={styles.chips}>
        <Chip label={t('beacon.chip.everywhere')} selected={chosen.length === 0} onPress={chooseEvery} />
        {channels.map((channel) => (
          <Chip
            key={channel.id}
            label={channel.label}
            selected={chosen.includes(channel.id)}
            onPress={() => flip(channel.id)}
          />
        ))}
      </View>
      <GoneChannels named={chosen} />
    </>
  );
}

const without = (id: string) => (channelIds: ChannelIds) => channelIds.filter((other) => other !== id);
/**
 * Takes the id out before putting it at the end, so adding one that is there already doesn't
 * double it: "b" added to "b", "a" gives "a", "b".
 */
const and = (id: string) => (channelIds: ChannelIds) => [...without(id)(channelIds), id];

interface ChipProps {
  readonly label: string;
  readonly selected: boolean;
  readonly onPress: () => void;
}

/**
 * The haptic tick comes with each press, also with one that leaves the choice as it was.
 */
function Chip({ label, selected, onPress }: ChipProps) {
  const styles = useStyles();

  function press() {
    hapticSelect();
    onPress();
  }

  return (
    <Touchable
      role="checkbox"
      aria-checked={selected}
      onPress={press}
      style={[styles.chip, selected && styles.chipSelected]}
    >
      <Text style={[styles.label, selected && styles.labelSelected]}>{label}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  chip: {
    maxWidth: '100%',
    minHeight: 34,
    justifyContent: 'center',
    paddingHorizontal: 14,
    paddingVertical: 5,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: colors.divider,
  },
  chipSelected: { backgroundColor: colors.text, borderColor: colors.text },
  label: type.sectionLabel,
  labelSelected: { color: colors.bg },
}));
