/*
 * Offers the common questions, the forum and a private conversation on one page. The first two
 * groups take their content from lists that can change while the page is open, and each vanishes
 * with its heading when it has nothing to offer. The private group is there regardless of those
 * lists. All three draw their entries with Row and report a press through trackOpened before they
 * act on it.
 */
import type { ReactNode } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue, useThreadsValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  type CommonQuestion,
  questionPlace,
  questionText,
  useCommonQuestions,
} from '../../foundation/remote/common-questions';
import { forumLinkUrl } from '../../foundation/remote/forum-links';
import { trackEvent } from '../../foundation/reports/analytics';
import { appThreadId } from '../../storage';
import {
  appVersion,
  type Icon,
  IconChevron,
  IconExternal,
  IconFeedback,
  IconFile,
  IconIdea,
  IconProblem,
  IconQuestion,
  makeStyles,
  openForum,
  SectionHeading,
  SettingsGroup,
  SettingsPage,
  Touchable,
  UnreadBadge,
  useOpenForumLink,
  useShared,
  useTheme,
} from '../../ui';
import { useSupportFileSender } from './support-file-sender';
import { openSupportThread } from './support-thread';

/** Every way to other users and to the makers. What everybody may read comes first, since its answers stay for others. */
export function FeedbackScreen() {
  const shared = useShared();
  const t = useT();
  return (
    <SettingsPage title={t('feedback.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <CommonQuestions />
        <Forum />
        <Privately />
      </ScrollView>
    </SettingsPage>
  );
}

function CommonQuestions() {
  const styles = useStyles();
  const t = useT();
  const questions = useCommonQuestions();
  // Without questions the heading and the note go too, so no empty group is left standing.
  if (questions.length === 0) return null;

  function open({ id, url }: CommonQuestion) {
    // The same place goes into the forum event and into the link, so both name the question alike.
    // A press sends two events: one for this page and one for the forum.
    const place = questionPlace(id);
    trackOpened('question');
    trackEvent('forum', 'open', place);
    void openForum(forumLinkUrl(url, place, appVersion()));
  }

  return (
    <>
      <SectionHeading label={t('feedback.questions.heading')} />
      <SettingsGroup>
        {questions.map((question) => (
          <Row
            key={question.id}
            role="link"
            title={questionText(question, t.language)}
            end={<IconExternal />}
            onPress={() => open(question)}
          />
        ))}
      </SettingsGroup>
      <Text style={styles.note}>{t('feedback.questions.note')}</Text>
    </>
  );
}

function Forum() {
  const styles = useStyles();
  const t = useT();
  // The three hooks run on each render, whether or not the forum has such a page, since React
  // needs the same hooks in the same order. Entries without a page are therefore left out only
  // afterwards. The words are the stem of the translation keys and also what is tracked: 'ask'
  // gives feedback.ask and feedback.ask.detail.
  const entries = [
    { words: 'ask', icon: IconQuestion, open: useOpenForumLink('help') },
    { words: 'problem', icon: IconProblem, open: useOpenForumLink('problems') },
    { words: 'idea', icon: IconIdea, open: useOpenForumLink('ideas') },
  ] as const;
  const known = entries.filter(({ open }) => open !== null);
  if (known.length === 0) return null;
  return (
    <>
      <Text style={[styles.note, styles.intro]}>{t('feedback.intro')}</Text>
      <SectionHeading label={t('feedback.forum.heading')} />
      <SettingsGroup>
        {known.map(({ words, icon, open }) => (
          <Row
            key={words}
            role="link"
            icon={icon}
            title={t(`feedback.${words}`)}
            detail={t(`feedback.${words}.detail`)}
            end={<IconExternal />}
            onPress={() => {
              // Inside this group the null entries are already gone; the optional call is there
              // for the type.
              trackOpened(words);
              open?.();
            }}
          />
        ))}
      </SettingsGroup>
      <Text style={styles.note}>{t('feedback.forum.note')}</Text>
    </>
  );
}

const SUPPORT_THREAD = appThreadId('support');

function Privately() {
  const t = useT();
  const openAppThread = useEngineValue((engine) => engine.openAppThread);
  // As long as the conversation is not among the threads it counts as having nothing unread, which
  // hides the badge.
  const count = useThreadsValue(({ threads }) => threads.find(({ id }) => id === SUPPORT_THREAD)?.unreadCount ?? 0);
  const { state, send } = useSupportFileSender();
  // While a file is under way its row is disabled and its detail says so, so that a second press
  // cannot start another.
  const isSending = state === 'sending';
  // Kept apart from the row because the spoken label repeats them: aria-label takes the place of
  // the texts inside, so with unread messages it has to hold title, count and detail together.
  // Without unread messages it stays undefined and the texts speak for themselves.
  const title = t('feedback.message');
  const detail = t('feedback.message.detail');

  function writeMessage() {
    trackOpened('message');
    openSupportThread({ openAppThread });
  }

  function sendFile() {
    trackOpened('file');
    // send tells whether the file has gone out, and only then does the conversation open;
    // otherwise the operator stays on this page. The press is tracked before that, so it counts
    // even when nothing is sent. detached gets the whole chain, including the step that opens the
    // conversation.
    const sent = send().then((isSent) => isSent && openSupportThread({ openAppThread }));
    detached('feedback.file.send', sent);
  }

  return (
    <>
      <SectionHeading label={t('feedback.private.heading')} />
      <SettingsGroup>
        <Row
          role="button"
          icon={IconFeedback}
          title={title}
          detail={detail}
          label={count > 0 ? `${title}, ${t('common.unread', { count })}. ${detail}` : undefined}
          end={
            <>
              {count > 0 && <UnreadBadge count={count} />}
              <IconChevron />
            </>
          }
          onPress={writeMessage}
        />
        <Row
          role="button"
          icon={IconFile}
          title={t('feedback.file')}
          detail={t(isSending ? 'thread.support.file.sending' : 'feedback.file.detail')}
          end={<IconChevron />}
          disabled={isSending}
          onPress={sendFile}
        />
      </SettingsGroup>
    </>
  );
}

function trackOpened(what: string): void {
  trackEvent('feedback', 'open', what);
}

/**
 * The end is required, as each row shows at its edge where it leads: out of the app or further
 * into it.
 */
interface RowProps {
  readonly role: 'link' | 'button';
  readonly icon?: Icon;
  readonly title: string;
  readonly detail?: string;
  /** The name for screen readers, where the texts alone say too little. */
  readonly label?: string;
  readonly end: ReactNode;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

/**
 * The icon is renamed to RowIcon because JSX takes a lowercase tag for a built-in element. A row
 * without an icon gets no leading box, so its text starts further to the left.
 */
function Row({ role, icon: RowIcon, title, detail, label, end, disabled, onPress }: RowProps) {
  const shared = useShared();
  const { colors, type } = useTheme();
  return (
    <Touchable
      role={role}
      aria-label={label}
      disabled={disabled}
      scaleTo={1}
      onPress={onPress}
      wash
      style={shared.groupRow}
    >
      {RowIcon && (
        <View style={shared.leadingBox}>
          <RowIcon size={18} color={colors.brand700} />
        </View>
      )}
      <View style={shared.rowText}>
        <Text style={type.bodyStrong}>{title}</Text>
        {detail !== undefined && <Text style={type.caption}>{detail}</Text>}
      </View>
      {end}
    </Touchable>
  );
}

/**
 * The intro is laid over note in a style array, so its text style and top margin win, while the
 * side margins of note remain.
 */
const useStyles = makeStyles(({ type }) => ({
  note: { ...type.caption, marginHorizontal: 20, marginTop: 2 },
  intro: { ...type.secondary, marginTop: 18 },
}));
