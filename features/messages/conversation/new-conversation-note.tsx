/*
 * Shows a card with a title, and mostly a body, in a conversation that has no messages. The
 * component only lays out the text; noteFor chooses it from the kind of conversation that the
 * props describe.
 */
import { Text, View } from 'react-native';
import { SUPPORT_EMAIL } from '../../../foundation/build-settings';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, radius } from '../../../ui';

interface NewConversationNoteProps {
  readonly peer: string;
  readonly bulletin?: boolean;
  readonly group?: boolean;
  /**
   * Null or left out for a conversation that isn't with the developer.
   */
  readonly developer?: 'support' | 'news' | null;
  /** E-mail and lines of a session know nothing of the limits of APRS. */
  readonly aprs?: boolean;
}

/** Stands where the messages will be. */
export function NewConversationNote(props: NewConversationNoteProps) {
  const styles = useStyles();
  const t = useT();
  const { title, body } = noteFor(props, t);
  return (
    <View style={styles.card}>
      <Text style={styles.title}>{title}</Text>
      {body !== null && <Text style={styles.body}>{body}</Text>}
    </View>
  );
}

/**
 * The first match wins, so the developer's threads come before bulletins and groups, and a plain
 * peer is what remains.
 */
function noteFor(
  { peer, bulletin, group, developer, aprs = true }: NewConversationNoteProps,
  t: Translate,
): { readonly title: string; readonly body: string | null } {
  if (developer === 'news') return { title: t('thread.note.news.title'), body: t('thread.note.news.body') };
  // News has already returned above, which leaves support. Its text names the e-mail address only
  // in a build that has one set.
  if (developer) {
    const body = SUPPORT_EMAIL
      ? t('thread.note.support.body', { email: SUPPORT_EMAIL })
      : t('thread.note.support.body.withoutEmail');
    return { title: t('thread.note.support.title'), body };
  }
  if (bulletin) {
    const title =
      peer === 'general' ? t('thread.empty.bulletin.title') : t('thread.empty.bulletin.titleGroup', { group: peer });
    return { title, body: t('thread.empty.bulletin.body') };
  }
  if (group) {
    return {
      title: t('thread.empty.group.title', { group: peer }),
      body: t('thread.empty.group.body', { group: peer }),
    };
  }
  // With aprs false the body is null and the card shows its title alone; left out, it counts as
  // true.
  return { title: t('thread.empty.title', { peer }), body: aprs ? t('thread.empty.body') : null };
}

const useStyles = makeStyles(({ colors, type }) => ({
  card: {
    alignSelf: 'center',
    maxWidth: 460,
    gap: 6,
    padding: 16,
    borderRadius: radius.card,
    backgroundColor: colors.surface,
  },
  title: type.bodyStrong,
  body: type.secondary,
}));
