/*
 * Collects the small pieces of the interface in their variants: banners, callsigns, badges,
 * avatars, buttons, a text field, a title and a group of rows. Most are given fixed values and a
 * handler that does nothing, since only their look counts. Two are live: the field hands its text
 * to local state that is printed beside it, and the rows of the last group trigger the highlight.
 * Tags and avatars run through the list of thread kinds from the storage code, so a new kind turns
 * up in both.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { timeOfDay } from '../../foundation/time/timing';
import { THREAD_KINDS } from '../../storage/threads/thread-ids';
import { ActionIcon, ActionIconRow, CloseButton } from '../action-icon';
import { Avatar } from '../avatar';
import { Group } from '../containers';
import { HighlightFrame } from '../highlight-frame';
import { IconMap, IconMessages, IconStar } from '../icons';
import { CommitTextInput } from '../inputs/pending-edit';
import { useShared } from '../settings/shared';
import { StatusBanner } from '../status-banner';
import { TabTitle } from '../tab-title';
import { Callsign, ProvenanceBadge } from '../text/callsign';
import { KindTag } from '../text/kind-tag';
import { makeStyles, useTheme } from '../theme';
import { Touchable } from '../touchable';
import { Chapter, Specimens } from './chapter';

export function PiecesChapter() {
  const shared = useShared();
  const styles = useStyles();
  const { type, colors } = useTheme();
  // Printed next to the field, so that one can see when the text is handed over: the line changes
  // with onCommit and not with the typing itself.
  const [stored, setStored] = useState('DL1ABC-9');
  // Serves only as the key of the highlight frame. A press on any of the three rows stores the
  // current time, the key changes, and React mounts a new frame in place of the old one, which
  // starts it from the beginning. The frame sits in the middle row, F4XYZ, whichever row was
  // pressed. As it is rendered with the key 0 too, it is also mounted when the chapter opens.
  const [highlighted, setHighlighted] = useState(0);
  // Several pieces take a handler; this one lets them be pressed without any effect.
  const nothing = () => {};
  return (
    <Chapter>
      <StatusBanner tone="ok" title="Saved quilvane-backup.json" onClose={nothing}>
        <Text style={type.caption}>Documents · 1.3 MB</Text>
      </StatusBanner>
      <StatusBanner tone="error" title="The file could not be written" onClose={nothing}>
        <Text style={type.caption}>No space left on the device</Text>
      </StatusBanner>

      <Specimens title="Callsigns">
        <Callsign value="DL1ABC" />
        <Callsign value="DL1ABC-9" provenance="both" />
        <Callsign value="F4XYZ-10" provenance="rf" size={20} />
        <Callsign value="W1AW-7" provenance="internet" link copyable onOpen={nothing} />
        <Callsign value="G0ABC-12" copyable />
      </Specimens>
      <Specimens title="How it was heard">
        <ProvenanceBadge value="rf" size={16} />
        <ProvenanceBadge value="internet" size={16} />
        <ProvenanceBadge value="both" size={16} />
      </Specimens>
      <Specimens title="Kinds of conversation">
        {THREAD_KINDS.map((kind) => (
          <KindTag key={kind} kind={kind} />
        ))}
        <KindTag kind="off" />
      </Specimens>
      <Specimens title="Avatars">
        {THREAD_KINDS.map((kind) => (
          <Avatar key={kind} kind={kind} label="DL1ABC-7" />
        ))}
        <Avatar kind="sms" label="+1 (555) 010-0199" />
        <Avatar kind="direct" label="W1AW" muted />
        <Avatar kind="service" label="WHO-IS" muted />
        <Avatar kind="direct" label="N0CALL" size={52} />
      </Specimens>
      <Specimens title="Buttons">
        <ActionIconRow>
          <ActionIcon label="Write a message" onPress={nothing}>
            <IconMessages size={18} color={colors.brand700} />
          </ActionIcon>
          <ActionIcon label="Show on the map" onPress={nothing}>
            <IconMap size={18} color={colors.brand700} />
          </ActionIcon>
          <ActionIcon label="Pin" onPress={nothing}>
            <IconStar size={18} filled />
          </ActionIcon>
        </ActionIconRow>
        <CloseButton onPress={nothing} />
        <Touchable role="button" style={shared.smallButton}>
          <Text style={shared.smallButtonText}>OPEN SETTINGS</Text>
        </Touchable>
        <Touchable role="button" style={shared.miniButton}>
          <Text style={shared.miniButtonText}>RETRY</Text>
        </Touchable>
        <Touchable role="button" disabled style={[shared.smallButton, styles.disabled]}>
          <Text style={shared.smallButtonText}>DISABLED</Text>
        </Touchable>
        <Touchable role="button" style={[shared.wideButton, styles.wide]}>
          <Text style={shared.wideButtonText}>ADD A CHANNEL</Text>
        </Touchable>
      </Specimens>

      <Specimens title="A field that saves when it is left">
        <CommitTextInput stored={stored} onCommit={setStored} aria-label="Callsign" style={shared.input} />
        <Text style={type.mono}>stored: {stored}</Text>
      </Specimens>

      <Specimens title="A title with its line">
        <TabTitle title="Stations" meta={<Text style={type.caption}>214 heard, 37 by radio</Text>} />
      </Specimens>

      <Group style={styles.group} inset={28}>
        {['DL1ABC-9', 'F4XYZ', 'W1AW-7'].map((callsign, index) => (
          <Touchable key={callsign} role="button" wash style={styles.row} onPress={() => setHighlighted(timeOfDay())}>
            <Callsign value={callsign} />
            <View style={styles.rest} />
            <Text style={type.caption}>press for the highlight</Text>
            {index === 1 && <HighlightFrame key={highlighted} style={styles.highlight} />}
          </Touchable>
        ))}
      </Group>
    </Chapter>
  );
}

/**
 * The full flexBasis of wide claims a whole line of the wrapping card, so that the broad button
 * does not squeeze in beside the others. The negative edges of highlight let the frame reach 16
 * beyond the row on the left and right. The empty rest takes up the free width and pushes the
 * caption to the far end. The dimming of disabled is only the look: the button itself is blocked
 * by its own disabled property.
 */
const useStyles = makeStyles(() => ({
  disabled: { opacity: 0.5 },
  wide: { flexBasis: '100%' },
  group: { marginHorizontal: 14, marginTop: 18 },
  row: { flexDirection: 'row', alignItems: 'center', height: 48 },
  highlight: { left: -16, right: -16 },
  rest: { flex: 1 },
}));
