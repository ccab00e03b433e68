/*
 * Lines up the building blocks of the settings pages: rows inside a group, the same kinds of row
 * on their own, and the cards. The controls are bound to a few local states and several share one,
 * so a press on one can visibly change others further down. Nothing is saved, and the states begin
 * anew when the chapter is mounted again. Rows that lead to another page in real use get a handler
 * that does nothing.
 */
import { useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { IconAutoRotate, IconLandscape, IconPortrait, IconRadio } from '../icons';
import { StackedChips, StackedChoice } from '../settings/controls';
import { FieldHeading, GroupBody, SectionHeading, SettingsGroup } from '../settings/groups';
import { Meter } from '../settings/meter';
import { ChoiceRow, NavRow, ToggleRow } from '../settings/rows';
import { useShared } from '../settings/shared';
import { useTheme } from '../theme';
import { Touchable } from '../touchable';
import { Chapter } from './chapter';

/**
 * The same tip hangs on the section heading, the group and the field heading, to compare the
 * button that opens it in all three places.
 */
const INFO = {
  text: 'Your radio repeats what it hears, so that stations behind a hill are heard too. Only do it where it is needed.',
  placement: 'gallery',
  docs: 'digipeater#when',
};

/**
 * Offered twice, as a single choice and as a choice of several. The constant assertion keeps
 * 'vhf', 'hf' and 'is' as literals, from which the type below is made.
 */
const CHANNELS = [
  { value: 'vhf', label: 'VHF' },
  { value: 'hf', label: 'HF 300 baud' },
  { value: 'is', label: 'APRS-IS' },
] as const;

/**
 * Derived from the list, so it comes out as 'vhf' | 'hf' | 'is' and grows with it; there is no
 * second list to keep in step.
 */
type Channel = (typeof CHANNELS)[number]['value'];

export function SettingsChapter() {
  const shared = useShared();
  const { type, stateColors } = useTheme();
  // Drives four switches: the first row, its opposite, the radio with a toggle, and the row for
  // the screen further down. 'Repeat everything' shows the negated value and ignores presses, so
  // it is off at the start and comes on, in its warning tone, once one of the other three is
  // switched off.
  const [on, setOn] = useState(true);
  // The type is written out because the start value alone would widen to string. The options stand
  // in another order than the type, with the automatic one in the middle, so the row opens with
  // its middle option selected.
  const [rotation, setRotation] = useState<'auto' | 'portrait' | 'landscape'>('auto');
  // Belongs to the choice row outside the group, which has two options, a text label for each and
  // no detail, in contrast to the one with three icons above.
  const [length, setLength] = useState<'short' | 'long'>('short');
  // Exactly one channel is selected at any time, so there is a start value and no empty state.
  const [channel, setChannel] = useState<Channel>('vhf');
  // Any number may be chosen here, and it begins with none. The label for any radio is passed
  // separately and is not one of the values, so the list never holds an entry for it.
  const [channels, setChannels] = useState<readonly Channel[]>([]);
  // Also given to the disabled row, whose switch is on but locked: this shows that a disabled row
  // still displays its value.
  const nothing = () => {};
  return (
    <Chapter>
      <SectionHeading label="Rows of a group" info={INFO} />
      <SettingsGroup title="Digipeater" detail="Repeats what your radio hears" info={INFO}>
        <ToggleRow title="Repeat packets" detail="Only those that ask for it" value={on} onChange={setOn} />
        <ToggleRow
          title="Repeat everything"
          detail="Blocks the channel"
          tone="warning"
          value={!on}
          onChange={nothing}
        />
        <ToggleRow title="Needs a radio" detail="Connect one first" value disabled onChange={nothing} />
        <NavRow title="Rules" status="2 rules, 1 of them off" onPress={nothing} />
        <NavRow
          title="Kenwood TH-D75"
          status="Connected, 78 % battery"
          leading={<IconRadio size={18} />}
          toggle={{ value: on, onChange: setOn }}
          onPress={nothing}
        />
        <NavRow title="Callsign" status="Set it before you transmit" attention onPress={nothing} />
        <NavRow title="The page beside this list" status="Selected" selected onPress={nothing} />
        <ChoiceRow
          title="Screen"
          detail="Turns with the phone"
          value={rotation}
          onChange={setRotation}
          options={[
            { value: 'portrait', label: 'Portrait', icon: IconPortrait },
            { value: 'auto', label: 'Automatic', icon: IconAutoRotate },
            { value: 'landscape', label: 'Landscape', icon: IconLandscape },
          ]}
        />
        <GroupBody>
          <FieldHeading label="Comment in your beacon" info={INFO} />
          <TextInput
            style={shared.input}
            placeholder="Monitoring 145.500"
            placeholderTextColor={stateColors.queued}
            aria-label="Comment"
          />
          <StackedChoice title="Sends on" value={channel} options={CHANNELS} onChange={setChannel} />
          <StackedChips
            title="Listens on"
            anyLabel="Any radio"
            values={channels}
            options={CHANNELS}
            onChange={setChannels}
          />
        </GroupBody>
      </SettingsGroup>

      <SectionHeading label="Rows on their own" />
      <ToggleRow title="Keep the screen on" value={on} onChange={setOn} />
      <NavRow title="Messages" status="Newest first" onPress={nothing} />
      <NavRow title="Callsign" status="Not set" attention onPress={nothing} />
      <NavRow title="Distances" status="In kilometres" selected onPress={nothing} />
      <ChoiceRow
        title="Messages"
        value={length}
        onChange={setLength}
        options={[
          { value: 'short', label: 'SHORT' },
          { value: 'long', label: 'LONG' },
        ]}
      />

      <SectionHeading label="Cards" />
      <View style={shared.block}>
        <Text style={type.bodyStrong}>A raised card</Text>
        <Text style={type.secondary}>Holds free content: a text, a few buttons, a chart.</Text>
        <View style={shared.inlineRow}>
          <Touchable role="button" style={shared.smallButton}>
            <Text style={shared.smallButtonText}>FIND RADIOS</Text>
          </Touchable>
          <Text style={[shared.statusText, { color: stateColors.delivered }]}>CONNECTED</Text>
        </View>
        <Meter percent={62} />
      </View>
      <View style={shared.beaconBlock}>
        <Text style={type.secondary}>A flat card introduces a page or tells the details of a state.</Text>
      </View>
      <View style={shared.subBlock}>
        <Text style={type.caption}>A note under the card that it belongs to.</Text>
      </View>
      <View style={shared.errorBlock}>
        <Text style={shared.errorText}>TNC at 192.168.1.20:8001 refused the connection.</Text>
      </View>
      <View style={[shared.deviceRow, shared.deviceRowActive]}>
        <Text style={[type.bodyStrong, shared.rowText]}>Mobilinkd TNC4</Text>
        <View style={shared.likelyTag}>
          <Text style={shared.likelyText}>LIKELY TNC</Text>
        </View>
      </View>
    </Chapter>
  );
}
