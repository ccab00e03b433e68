/*
 * Shows what the user should know before sending, picked by the kind of conversation, the state of
 * the engine and the words typed so far. `ComposerNotices` decides from the conversation which
 * notices are mounted, and some of them then read the engine and draw nothing when their own
 * condition isn't met. Several can stand above each other, but the send error and the relay notice
 * exclude one another. The plain ones share `Notice`, a box with words and an optional link.
 */
import { useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { namesOnlyGone } from '../../../links/channels/channel-ids';
import { look } from '../../../native/look';
import { makeStyles, radius, Touchable } from '../../../ui';
import { HolderLine } from '../../cloud/remote-station/holder-line';
import { useRelayHolder } from '../../cloud/remote-station/use-relay-holder';
import { SupportFileButton } from '../../support/support-file-sender';
import { isAddressed, makersThread } from '../conversation/conversation';
import { useGroupState } from '../conversation/group-state';
import type { ConversationState } from '../conversation/use-conversation';
import type { PacketChat } from '../conversation/use-packet-chat';
import type { EmailSending } from './use-email';

interface ComposerNoticesProps {
  readonly state: ConversationState;
  /**
   * Null where answers don't leave as e-mail, which also leaves out the e-mail notice.
   */
  readonly email: EmailSending | null;
  /** What was typed, as it goes out; empty until there is something to send. */
  readonly text: string;
}

/** Above the message box: what becomes of a message that is typed there. */
export function ComposerNotices({ state, email, text }: ComposerNoticesProps) {
  const t = useT();
  const { conversation, addressee, packet } = state;
  const { kind, thread } = conversation;
  const isLeftToHolder = isAddressed(conversation) || kind === 'group';
  // The hook is called on every render, as hooks must be, and gets null where the question doesn't
  // arise. For SMS it asks about the addressee `SMS`, the same one the composer sends to, with the
  // text already carrying the recipient in front.
  const relayHolder = useRelayHolder(
    isLeftToHolder ? { to: kind === 'sms' ? 'SMS' : addressee, text: text || ANY_TEXT } : null,
  );
  return (
    <>
      {relayHolder === null && <SendErrorNotice threadId={conversation.id} />}
      {kind === 'app' && thread?.muted && text !== '' && <MutedNotice threadId={thread.id} />}
      {makersThread(conversation) === 'support' && <SupportNotice />}
      {kind === 'bulletin' && (
        <Notice>
          {t('thread.bulletin.notice')}
          {thread?.muted && t('thread.bulletin.mutedSuffix')}
        </Notice>
      )}
      <GroupNotice state={state} />
      {email && <EmailNotice email={email} to={conversation.peer} />}
      {packet && <PacketNotice chat={packet} remote={conversation.peer} />}
      {relayHolder !== null && <RelayNotice holder={relayHolder} />}
      {isAddressed(conversation) && <NumbersOffNotice addressee={addressee} />}
    </>
  );
}

/** Stands in for a message that isn't written yet: some words of services go by radio alone. */
const ANY_TEXT = 'x';

function SendErrorNotice({ threadId }: { readonly threadId: string }) {
  const styles = useStyles();
  const t = useT();
  const error = useEngineValue((engine) => engine.sendError);
  // An error without a thread concerns every conversation and is shown in all of them. One with a
  // thread is shown only there.
  if (!error || (error.threadId !== null && error.threadId !== threadId)) return null;
  return (
    <View role="alert" style={[styles.notice, styles.error]}>
      <Text style={styles.title}>{t('thread.notTransmitting')}</Text>
      <Text style={styles.text}>{error.text}</Text>
    </View>
  );
}

/**
 * Mounted only once something is typed in a muted app conversation, so merely reading there brings
 * up no notice. The link lifts the mute without leaving the page.
 */
function MutedNotice({ threadId }: { readonly threadId: string }) {
  const t = useT();
  const setMuted = useEngineValue((engine) => engine.setMuted);
  return (
    <Notice link={t('thread.muted.unmute')} onLink={() => detached('thread.setMuted', setMuted(threadId, false))}>
      {t('thread.muted.notice').trimEnd()}
    </Notice>
  );
}

/**
 * Builds its own box because it ends in a button, where `Notice` offers only a link of words.
 */
function SupportNotice() {
  const styles = useStyles();
  const t = useT();
  return (
    <View style={styles.notice}>
      <Text style={styles.text}>{t('thread.support.notice')}</Text>
      <SupportFileButton />
    </View>
  );
}

/**
 * The order of the checks decides what is said when several things hold. Channels that are all
 * gone come first, so a group that isn't received either still shows that notice, with the link to
 * its settings. Next comes a group that is switched off for receiving, and only then the ordinary
 * words.
 */
function GroupNotice({ state }: { readonly state: ConversationState }) {
  const t = useT();
  const router = useRouter();
  const groupState = useGroupState(state.conversation);
  const channels = useEngineValue(({ config }) => config.channels);
  if (!groupState) return null;
  const { name: group, receives } = groupState;
  // Without a stored group the list is empty, which leads to the same words as a group that names
  // no channels.
  const sendVia = groupState.group?.sendVia ?? [];
  const count = sendVia.length;
  if (namesOnlyGone(sendVia, channels)) {
    return (
      <Notice
        link={t('thread.noNumbers.change')}
        onLink={() => router.push(`/settings/message-group/${encodeURIComponent(group)}`)}
      >
        {t('channel.goneOnly')}
      </Notice>
    );
  }
  if (!receives) return <Notice>{t('thread.group.noticeOff', { group })}</Notice>;
  // An empty list gets the general sentence. With two channels named, the other sentence is used
  // with a count of 2.
  return <Notice>{t(count === 0 ? 'thread.group.notice' : 'thread.group.noticeNamed', { group, count })}</Notice>;
}

interface EmailNoticeProps {
  readonly email: EmailSending;
  /**
   * Handed to the Winlink page as its `to` parameter, so the recipient goes along.
   */
  readonly to: string;
}

/**
 * A missing login replaces the usual words and always offers the way to Winlink. Otherwise a busy
 * line is named before a missing subject, and the link appears only along with a problem. The
 * problem itself stands below in either case: with an empty subject and a problem, one sees the
 * words for no subject, the link and then the alert.
 */
function EmailNotice({ email: { subject, obstacle, problem }, to }: EmailNoticeProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  return (
    <>
      {obstacle === 'login' ? (
        <Notice link={t('thread.email.openWinlink')} onLink={() => router.push('/winlink')}>
          {t('thread.email.login')}
        </Notice>
      ) : (
        // What can't leave from here, such as a longer mail that lacks a subject, can do so there.
        <Notice
          link={problem === null ? undefined : t('thread.email.openWinlink')}
          onLink={() => router.push({ pathname: '/winlink', params: { to } })}
        >
          {obstacle === 'busy'
            ? t('thread.email.busy')
            : subject === ''
              ? t('thread.email.noticeNoSubject')
              : t('thread.email.notice', { subject })}
        </Notice>
      )}
      {problem !== null && (
        <View role="alert" style={[styles.notice, styles.error]}>
          <Text style={styles.text}>{problem}</Text>
        </View>
      )}
    </>
  );
}

/**
 * One link serves both directions: it disconnects while the connection is live and connects
 * otherwise. The children end up inside the `Text` of `Notice`, where nested texts run on in one
 * line, so the further parts begin with a line break of their own.
 */
function PacketNotice({ chat, remote }: { readonly chat: PacketChat; readonly remote: string }) {
  const styles = useStyles();
  const t = useT();
  const { live, status, copied, problems, connect, disconnect } = chat;
  return (
    <Notice
      link={live ? t('packetTerminal.disconnect') : t('thread.packet.connect', { peer: remote })}
      onLink={live ? disconnect : connect}
    >
      <Text role="status">{status}</Text>
      {copied && `\n${t('packetTerminal.copied')}`}
      {problems.map((problem) => (
        <Text key={problem} role="alert" style={styles.problem}>{`\n${problem}`}</Text>
      ))}
    </Notice>
  );
}

/** Another of the user's devices sends what is written here. */
function RelayNotice({ holder }: { readonly holder: string }) {
  const styles = useStyles();
  const t = useT();
  return (
    <View style={styles.notice}>
      <Text style={styles.title}>{t('lease.threadRelay.title')}</Text>
      <Text style={styles.text}>{t('lease.threadRelay', { holder })}</Text>
      <HolderLine />
    </View>
  );
}

/**
 * Explains that messages go out without numbers. It is mounted for addressed conversations only,
 * and draws nothing unless the message ID mode is `none`.
 */
function NumbersOffNotice({ addressee }: { readonly addressee: string }) {
  const t = useT();
  const router = useRouter();
  const off = useEngineValue(({ config }) => config.messageIdMode === 'none');
  if (!off) return null;
  return (
    <Notice link={t('thread.noNumbers.change')} onLink={() => router.push('/settings/messages')}>
      {t('thread.noNumbers', { peer: addressee })}
    </Notice>
  );
}

interface NoticeProps {
  readonly children: ReactNode;
  /** The words of what can be done about it. */
  readonly link?: string;
  /**
   * Has no effect without `link`, so callers may pass it regardless, as the e-mail notice does.
   */
  readonly onLink?: () => void;
}

/**
 * The children are wrapped in a `Text`, so they should be strings or nested texts. The link is a
 * single small line, which is why its touch area reaches 8 beyond it.
 */
function Notice({ children, link, onLink }: NoticeProps) {
  const styles = useStyles();
  return (
    <View style={styles.notice}>
      <Text style={styles.text}>{children}</Text>
      {link && (
        <Touchable role="link" hitSlop={8} onPress={onLink} style={styles.link}>
          <Text style={styles.linkText}>{link}</Text>
        </Touchable>
      )}
    </View>
  );
}

/**
 * `error` is laid over `notice` and has to come after it in the style list to win. Its left
 * padding of 15 is the usual 12 plus the 3 given to `look.bar`, so the two numbers belong
 * together.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  notice: {
    marginHorizontal: 14,
    marginBottom: 6,
    paddingHorizontal: 12,
    paddingVertical: 8,
    gap: 2,
    borderRadius: radius.control,
    backgroundColor: colors.surface,
  },
  error: { backgroundColor: stateColors.failedSubtle, paddingLeft: 15, ...look.bar(stateColors.failed, 3) },
  title: type.bodyStrong,
  text: type.secondary,
  problem: { color: stateColors.failed },
  link: { alignSelf: 'flex-start' },
  linkText: { ...type.secondary, color: colors.brand700, textDecorationLine: 'underline' },
}));
