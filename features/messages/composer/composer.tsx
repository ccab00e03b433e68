/*
 * Draws the message box of a conversation and sends what is typed into it. Sending takes one of
 * two paths: e-mail and packet keep the words in the box until their line has taken them, while
 * the rest empties the box at once and gets the words back on failure. Both hold `sending`
 * meanwhile, which keeps a second send out. The words live in a draft kept under the
 * conversation's id, and `useSend` picks the engine's operation by the kind of conversation and
 * handles what follows.
 */
import { useRouter } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { maxTextFor } from '../../../config/message-settings';
import { useEngineValue } from '../../../engine/use-engine';
import { asError } from '../../../foundation/as-error';
import { detached } from '../../../foundation/detached';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { noteApp } from '../../../foundation/logs/app-log';
import { captureCrash } from '../../../foundation/reports/crash-reports';
import { conversationRoute } from '../../../messaging/thread-routes';
import { GrowingField } from '../../../native/growing-field';
import type { GrowingFieldHandle } from '../../../native/growing-field/api';
import {
  hapticTap,
  IconTemplates,
  makeStyles,
  mouseFirst,
  radius,
  SendButton,
  Touchable,
  useAnnounceAt,
  useSmallTextScale,
  useTheme,
  useTightWindow,
} from '../../../ui';
import { bulletinGroup, type Conversation, makersThread } from '../conversation/conversation';
import type { ConversationState } from '../conversation/use-conversation';
import type { AppliedTemplate } from '../settings/template-list';
import { ComposerNotices } from './composer-notices';
import { restoredInput, sendFromComposer } from './composer-send';
import { useDraft } from './drafts';
import { SendChoices } from './send-choices';
import { TemplateSheet } from './template-sheet';
import { type TextRoom, textRoom } from './text-room';
import { type EmailSending, useEmail } from './use-email';
import { type ConversationSendAs, useSendAs } from './use-send-as';

const BOX_HEIGHT = 140;
/** Below the words, where the counter stands. */
const COUNTER_LINE = 21;
/** The sheet has to be gone before the box can take the focus. */
const FOCUS_AFTER_TEMPLATE_MS = 350;

interface ComposerProps {
  readonly state: ConversationState;
  readonly onLongMessages: () => void;
  /** Called when a message goes out from here. */
  readonly onSend: () => void;
}

/** The message box of a conversation, and what there is to know before one writes. */
export function Composer(props: ComposerProps) {
  const isEmail = props.state.conversation.kind === 'email';
  return isEmail ? <EmailComposer {...props} /> : <MessageBox {...props} email={null} />;
}

/**
 * Hooks can't be called conditionally, so `useEmail` gets a component of its own that exists only
 * for e-mail conversations.
 */
function EmailComposer(props: ComposerProps) {
  return <MessageBox {...props} email={useEmail(props.state)} />;
}

interface MessageBoxProps extends ComposerProps {
  /** Set where answers leave as e-mail. */
  readonly email: EmailSending | null;
}

function MessageBox({ state, email, onLongMessages, onSend }: MessageBoxProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const draft = useDraft(state.conversation.id);
  const ready = useEngineValue((engine) => engine.ready);
  const sendAs = useSendAs(state);
  const send = useSend(state, sendAs);
  const [sending, setSending] = useState(false);
  const [picksTemplate, setPicksTemplate] = useState(false);
  const box = useRef<GrowingFieldHandle>(null);
  const textScale = useSmallTextScale();
  const tight = useTightWindow();
  const focusAt = useFocusLater(box);

  const { conversation, packet, messages } = state;
  // What was typed at this render. The send functions below close over it, so after waiting they
  // still know exactly which words they sent.
  const input = draft.text;
  const room =
    makersThread(conversation) || email || packet
      ? null
      : textRoom(input, maxTextFor(state.longMessages), conversation.kind === 'bulletin', onAir(conversation, ''));
  // The first argument changes with the number of parts or with the overflow, not with each letter
  // typed. For a text in two parts it is `2 false`.
  useAnnounceAt(room?.split ? `${room.split.count} ${room.overflow}` : '', room ? counterText(room, t) : '');
  // The comparison with false matters: without a packet chat the value is undefined, and that must
  // not close the box.
  const closed = email?.blocked === true || packet?.live === false;
  // Only the messages tell which of a station's callsigns the answer goes to.
  const loading = messages === null;
  const blocked = !ready || loading || sending || input.trim() === '' || room?.overflow === true || closed;

  /** The words stay in the box until they have left. */
  async function submitTo(line: Pick<EmailSending, 'send'>) {
    // The button is disabled while blocked, but the Enter key calls `submit` too, so the check has
    // to be repeated here.
    if (blocked) return;
    setSending(true);
    try {
      // A line that declines leaves the words in the box, and `finally` still frees it for another
      // try.
      if (!(await line.send(input.trim()))) return;
      hapticTap();
      // Takes away only what was sent, since one can go on typing meanwhile: with `Hello` sent and
      // `Hello there` in the box, ` there` stays. If the beginning was changed, nothing is
      // removed.
      draft.write((typed) => (typed.startsWith(input) ? typed.slice(input.length) : typed));
      onSend();
      state.reload();
    } finally {
      setSending(false);
    }
  }

  async function submit() {
    const line = email ?? packet;
    if (line) {
      detached('thread.send', submitTo(line));
      return;
    }
    const result = await sendFromComposer({
      input,
      blocked,
      // Runs before the engine has taken the message, so `onSend` is called even when the sending
      // fails later.
      begin: () => {
        hapticTap();
        setSending(true);
        draft.write('');
        onSend();
      },
      send: send.message,
      // Words typed in the meantime are kept: if `73` comes back while `QSL?` stands in the box,
      // the result is `73`, a line break and `QSL?`.
      restore: (text) => draft.write((typed) => restoredInput(text, typed)),
      end: () => setSending(false),
    });
    // By now `end` has run and the box is free again. That matters because `done` may leave this
    // conversation for another.
    if (result.kind === 'sent') send.done();
    if (result.kind === 'failed') send.failed(result.error);
  }

  // A template follows the words already there after a single space, or replaces a box that holds
  // only blanks. With `Hi` typed and the template `at , 73` with its cursor at 3, the box reads
  // `Hi at , 73` and the cursor goes to 3 + 3 = 6. A cursor at the very end asks for no focus.
  function insert({ text, cursor }: AppliedTemplate) {
    const before = input.trim() === '' ? '' : `${input.trimEnd()} `;
    draft.write(before + text);
    if (cursor < text.length) focusAt(before.length + cursor);
  }

  // Both buttons are made once and placed by the width: beside the field, or in a row below it
  // when the window is tight.
  const templates = (
    <Touchable
      role="button"
      aria-label={t('templates.title')}
      scaleTo={0.9}
      onPress={() => setPicksTemplate(true)}
      style={styles.templates}
    >
      <IconTemplates size={20} />
    </Touchable>
  );
  const sendButton = <SendButton disabled={blocked} onPress={submit} />;
  return (
    <View style={styles.composer}>
      <ComposerNotices state={state} email={email} text={input.trim() === '' ? '' : onAir(conversation, input)} />
      <SendChoices state={state} sendAs={sendAs} onLongMessages={onLongMessages} />
      <View style={styles.row}>
        {!tight && templates}
        <View style={styles.box}>
          <GrowingField
            ref={box}
            value={input}
            onChangeText={draft.write}
            placeholder={placeholder(state, t)}
            placeholderTextColor={colors.neutral600}
            maxHeight={BOX_HEIGHT}
            onEnter={submit}
            autoFocus={mouseFirst()}
            style={[
              styles.field,
              room && { paddingTop: 7, paddingBottom: COUNTER_LINE * textScale },
              room && styles[roomLook(room)],
            ]}
          />
          {room && (
            <Text pointerEvents="none" style={[styles.counter, styles[`${roomLook(room)}Text`]]}>
              {counterText(room, t)}
            </Text>
          )}
        </View>
        {!tight && sendButton}
      </View>
      {tight && (
        <View style={[styles.row, styles.below]}>
          {templates}
          {sendButton}
        </View>
      )}
      <TemplateSheet visible={picksTemplate} onClose={() => setPicksTemplate(false)} onPick={insert} />
    </View>
  );
}

/** Puts the cursor into the box once the sheet over it has gone. */
function useFocusLater(box: React.RefObject<GrowingFieldHandle | null>): (place: number) => void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Leaving the conversation within the delay drops the pending focus.
  useEffect(() => () => clearTimeout(timer.current), []);
  return (place) => {
    // A second pick within the delay replaces the first, so only the latest place gets the cursor.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => box.current?.focusAt(place), FOCUS_AFTER_TEMPLATE_MS);
  };
}

/** The one way a message of this conversation takes, and what follows from how that went. */
function useSend({ conversation, addressee, keepAddressee, reload }: ConversationState, sendAs: ConversationSendAs) {
  const router = useRouter();
  const operations = useEngineValue(({ send, sendBulletin, sendAppMail }) => ({ send, sendBulletin, sendAppMail }));
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  const { own } = conversation;
  const { extra, ownReply } = sendAs;

  return {
    message(text: string): Promise<void> {
      const makers = makersThread(conversation);
      if (makers) return operations.sendAppMail(makers, text);
      if (conversation.kind === 'bulletin') return operations.sendBulletin(bulletinGroup(conversation), text);
      if (conversation.kind === 'group') return operations.send(addressee, text, { toGroup: true });
      const to = conversation.kind === 'sms' ? 'SMS' : addressee;
      return operations.send(to, onAir(conversation, text), extra === null ? undefined : { as: extra });
    },
    // Usually the conversation is just reloaded. If the reply was typed under one of the user's
    // own callsigns but is filed elsewhere, the station's conversation opens instead, as the
    // message wouldn't show up here.
    done() {
      keepAddressee();
      if (own === null || !ownReply || ownReply.filedHere) {
        reload();
        return;
      }
      const reason = ownReply.instead
        ? 'not a callsign this device answers as'
        : "its messages are filed in the station's conversation now";
      noteApp(
        'message',
        `reply to ${addressee} typed in the conversation as ${own} (${reason}): sent as ${ownReply.callsign}, and the station's conversation opened`,
      );
      // Replaces the page instead of adding one, so going back doesn't lead to the conversation
      // that was just left.
      router.replace(conversationRoute(addressee, groupSsids));
    },
    // Only reports: `sendFromComposer` has already put the words back when this runs. Anything can
    // be thrown, hence `asError` before the message is read.
    failed(error: unknown) {
      captureCrash(error, 'nonfatal', { where: 'thread.send' });
      const reason = asError(error).message;
      const who = nameForLog(conversation, addressee);
      noteApp('message', `not sent to ${who} from its conversation: ${reason}. The words went back in the box`);
    },
  };
}

/** The text as it is sent: the SMS service reads from it whom it is for. */
function onAir({ kind, peer }: Conversation, text: string): string {
  return kind === 'sms' ? `@${peer} ${text}` : text;
}

/**
 * For an SMS the log gets the gateway and not the peer, while a station or a group is written out
 * by name.
 */
function nameForLog({ kind, peer }: Conversation, addressee: string): string {
  if (kind === 'app') return 'the developer';
  if (kind === 'bulletin') return 'a bulletin';
  if (kind === 'group') return `the group ${peer}`;
  return kind === 'sms' ? 'the SMS gateway' : addressee;
}

function placeholder({ conversation: { kind, peer }, addressee }: ConversationState, t: Translate): string {
  if (kind === 'app') return t('thread.composer.support');
  if (kind === 'bulletin') return t('thread.composer.bulletin');
  if (kind === 'group') return t('thread.composer.group', { group: peer });
  if (kind === 'email') return t('thread.composer.email');
  if (kind === 'packet') return t('thread.composer.packet', { peer });
  // Uses the addressee and not the peer, because the answer may go to another of the station's
  // callsigns than the one the conversation is named after.
  return t('thread.composer.peer', { peer: addressee });
}

const FEW_BYTES = 10;

/**
 * The results double as names of styles, alone for the field and with `Text` added for the
 * counter, so a new one needs both entries below. With 11 left it is `enough`, from 10 down to 0
 * `scarce`, and at -1 `over`.
 */
function roomLook({ remaining }: TextRoom): 'over' | 'scarce' | 'enough' {
  if (remaining < 0) return 'over';
  return remaining <= FEW_BYTES ? 'scarce' : 'enough';
}

/**
 * A text that isn't split shows what remains, even below zero. The words for an overflow are used
 * only for a split text, where they take the place of the number of parts.
 */
function counterText({ remaining, split, overflow }: TextRoom, t: Translate): string {
  if (!split) return t('thread.counter.left', { count: remaining });
  if (overflow) return t('thread.counter.bulletinOverflow');
  return t('thread.counter.split', { count: split.count, free: split.freeBytes });
}

/**
 * The counter lies over the lower edge of the field and has the field's background, so that words
 * scrolled beneath it don't shine through. `enoughText` is empty but has to exist, since its name
 * is put together at run time.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  composer: { paddingTop: 6, paddingBottom: 10 },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 8, paddingHorizontal: 14 },
  below: { justifyContent: 'space-between', marginTop: 4 },
  templates: {
    width: 42,
    height: 42,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
  },
  box: { flex: 1, minWidth: 0 },
  field: {
    ...type.message,
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: radius.sheet,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceRaised,
  },
  enough: { borderColor: colors.border },
  scarce: { borderColor: colors.brand500 },
  over: { borderColor: stateColors.failed },
  counter: {
    ...type.data,
    position: 'absolute',
    right: 14,
    bottom: 5,
    paddingLeft: 6,
    backgroundColor: colors.surfaceRaised,
  },
  enoughText: {},
  scarceText: { color: colors.brand700 },
  overText: { color: stateColors.failed },
}));
