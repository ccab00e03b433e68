/*
 * Shows a card that leads to the forum's help and ideas places, or nothing at all when neither has
 * a link.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useForumLink } from '../../../foundation/remote/forum-links';
import { ForumLink, makeStyles, radius } from '../../../ui';

/** Points those who write to the makers to the forum, where others can answer too. */
export function SupportForumCard() {
  const styles = useStyles();
  const t = useT();
  const help = useForumLink('help');
  const ideas = useForumLink('ideas');
  // One link is enough to keep the card. Both `ForumLink` elements are then rendered, and each is
  // given the name of its place, not the link found here.
  if (!help && !ideas) return null;
  return (
    <View style={styles.card}>
      <Text role="heading" aria-level={2} style={styles.title}>
        {t('thread.support.forum.title')}
      </Text>
      <Text style={styles.body}>{t('thread.support.forum.body')}</Text>
      <View style={styles.links}>
        <ForumLink place="help" label="forum.ask" bare />
        <ForumLink place="ideas" label="feedback.idea" bare />
      </View>
    </View>
  );
}

/**
 * The links wrap, so labels too long for one row move to a second, 8 below the first.
 */
const useStyles = makeStyles(({ colors, shadowSm, type }) => ({
  card: {
    marginHorizontal: 14,
    marginTop: 8,
    padding: 14,
    gap: 4,
    borderRadius: radius.card,
    backgroundColor: colors.surfaceRaised,
    ...shadowSm,
  },
  title: type.bodyStrong,
  body: type.secondary,
  links: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 20, rowGap: 8, paddingTop: 4 },
}));
