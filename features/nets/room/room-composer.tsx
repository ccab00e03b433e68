/*
 * Holds the controls at the foot of a room: checking in or renewing, the packet log, leaving, and
 * the field for a post. The facts decide which words and looks the buttons have, and the commands
 * do the sending. A check-in sends nothing by itself: it fills the field, and the post that
 * follows is what brings the station in. The draft is keyed by group, and posting empties it
 * before the send has ended.
 */
import { useRouter } from 'expo-router';
import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { MAX_MESSAGE_TEXT, utf8Length } from '../../../core';
import { useT } from '../../../foundation/locale/i18n-provider';
import { readCommand } from '../../../messaging/groups/group-talk';
import type { GrowingFieldHandle } from '../../../native/growing-field/api';
import type { Message } from '../../../storage';
import { ActionSheet, hapticTap, makeStyles, SendButton, Touchable, useShared } from '../../../ui';
import { SendStatus } from '../../delivery/send-status';
import { restoredInput } from '../../messages/composer/composer-send';
import { CountedField } from '../check-ins/counted-field';
import { netRoomDraftKey } from '../check-ins/kept-words';
import { useNetDraft } from '../check-ins/use-net-draft';
import type { RoomFacts } from './room-facts';
import type { RoomCommands } from './use-room-commands';
import { WireLine } from './wire-line';

const COMMAND_KEEP_MS = 15_000;

interface RoomComposerProps {
  readonly group: string;
  readonly name: string;
  readonly facts: RoomFacts;
  readonly commands: RoomCommands;
  readonly onPost: () => void;
}

/** The way into a room, out of it, and to speak there. */
export function RoomComposer({ group, name, facts, commands, onPost }: RoomComposerProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const field = useRef<GrowingFieldHandle>(null);
  const [text, setText] = useNetDraft(netRoomDraftKey(group), () => '');
  // The leave button only opens a sheet; the command goes out from the action in it.
  const [leaving, setLeaving] = useState(false);
  const { isIn, pending, expiresSoon, command } = facts;
  const { sending } = commands;
  // This goes out in front of the words, so it uses up part of the message's length: "CQ HOTG "
  // takes 8 bytes.
  const prefix = `CQ ${group} `;
  const words = text.trim();
  // Counted in UTF-8 bytes, not in characters: an "é" takes two. The text is counted untrimmed, so
  // spaces at its end use up room while typing, though the post goes out without them.
  const bytesLeft = MAX_MESSAGE_TEXT - utf8Length(prefix + text);
  // Exactly 0 bytes left may still be sent.
  const blocked = words === '' || sending || bytesLeft < 0;

  function post() {
    // The send button is disabled while blocked, but the field's enter key calls this too, so the
    // check has to stand here.
    if (blocked) return;
    hapticTap();
    setText('');
    onPost();
    // The callback brings the words back into the field. By then the operator may have typed more,
    // so it takes the text of that moment through the updater, not the one this render closed
    // over, and hands both to restoredInput.
    commands.post(words, () => setText((typed) => restoredInput(words, typed)));
  }

  /** Whoever posts is in the group: that is the check-in. */
  function checkIn() {
    // A draft that was already begun is kept as it is; only a blank one gets the ready-made words.
    const draft = words === '' ? t('net.checkInDraft') : text;
    setText(draft);
    // The cursor goes behind the last character. The length is that of the draft, because text
    // still holds the old value in this render.
    field.current?.focusAt(draft.length);
  }

  return (
    <View style={styles.composer}>
      <View style={styles.actions}>
        <Action
          label={t(pending === 'keep' ? 'net.renewing' : isIn ? 'net.renew' : 'net.checkIn')}
          look={!isIn || expiresSoon ? 'primary' : 'normal'}
          disabled={sending}
          onPress={isIn ? commands.renew : checkIn}
        />
        <Action
          label={t('net.packets')}
          onPress={() => router.push({ pathname: '/packet-log', params: { q: group } })}
        />
        <Action
          label={t(pending === 'leave' ? 'net.leaving' : 'net.leave')}
          look="destructive"
          disabled={sending}
          onPress={() => setLeaving(true)}
        />
      </View>
      <CommandStatus command={command} />
      {words !== '' && <WireLine text={prefix + words} />}
      <View style={styles.row}>
        <View style={styles.box}>
          <CountedField
            ref={field}
            label={t('net.post.placeholder', { name })}
            value={text}
            onChange={setText}
            bytesLeft={bytesLeft}
            onEnter={post}
          />
        </View>
        <SendButton disabled={blocked} onPress={post} />
      </View>
      <ActionSheet
        visible={leaving}
        title={t('net.leave.title', { name })}
        subtitle={t('net.leave.subtitle', { group })}
        actions={[{ label: t('net.leave.action'), destructive: true, onPress: commands.leave }]}
        onClose={() => setLeaving(false)}
      />
    </View>
  );
}

/**
 * A command of another kind has no entry here and is shown as STAY, as "K HIKERS" is.
 */
const COMMAND_LABELS = new Map([
  ['leave', 'LEAVE'],
  ['join', 'JOIN'],
]);

/** How far the last command has come. A failed one stays in sight for longer. */
function CommandStatus({ command }: { readonly command: Message | null }) {
  if (!command) return null;
  // The short time is for commands that haven't failed. With undefined, how long the status stays
  // is left to SendStatus.
  const hasFailed = command.state === 'failed' || command.state === 'rejected';
  const label = COMMAND_LABELS.get(readCommand(command.text)?.kind ?? '') ?? 'STAY';
  return <SendStatus message={command} label={label} keepMs={hasFailed ? undefined : COMMAND_KEEP_MS} />;
}

interface ActionProps {
  readonly label: string;
  /**
   * Each look needs two styles below, one under its own name for the button and one with "Text"
   * added for the label.
   */
  readonly look?: 'normal' | 'primary' | 'destructive';
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

/**
 * One button of the row above the field. Being disabled both stops the press and fades the button,
 * and the faded style comes last in the list so that it wins over the look.
 */
function Action({ label, look = 'normal', disabled = false, onPress }: ActionProps) {
  const shared = useShared();
  const styles = useStyles();
  return (
    <Touchable
      role="button"
      disabled={disabled}
      onPress={onPress}
      style={[shared.smallButton, styles.action, styles[look], disabled && styles.blocked]}
    >
      <Text numberOfLines={1} style={[shared.smallButtonText, styles[`${look}Text`]]}>
        {label}
      </Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, stateColors }) => ({
  composer: {
    gap: 8,
    paddingHorizontal: 14,
    paddingTop: 8,
    paddingBottom: 10,
    borderTopWidth: 1,
    borderTopColor: colors.dividerSoft,
  },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  // Each as wide as its word wants: three equal ones cut the longest off on a narrow phone.
  action: { flexGrow: 1, flexShrink: 1, maxWidth: 200, paddingHorizontal: 8 },
  normal: { backgroundColor: colors.surface, borderColor: colors.border },
  normalText: { color: colors.text },
  primary: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  primaryText: { color: colors.onBrand },
  destructive: { backgroundColor: stateColors.failedSubtle, borderColor: stateColors.failedSubtle },
  destructiveText: { color: stateColors.failed },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  box: { flex: 1, minWidth: 0 },
  blocked: { opacity: 0.45 },
}));
