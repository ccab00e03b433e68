/*
 * Lays out one release note the same way for the sheet and the history list. The title and body
 * come with the entry, by language, while the requirement is a catalog key that still has to go
 * through the translator. The requirement line and the docs link appear only for entries that have
 * them; the forum link is always there.
 */
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { whatsNewEntryPlace } from '../../foundation/remote/forum-links';
import { trackEvent } from '../../foundation/reports/analytics';
import { ForumLink, LearnMore, makeStyles, useTheme } from '../../ui';
import type { WhatsNewEntry } from './entries';
import { requirementKey } from './selection';

interface WhatsNewEntryTextProps {
  readonly entry: WhatsNewEntry;
  /**
   * Goes only to LearnMore; the layout is the same in both places.
   */
  readonly placement: 'whats-new-sheet' | 'whats-new-history';
}

export function WhatsNewEntryText({ entry, placement }: WhatsNewEntryTextProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { title, body } = entry.text[t.language];
  const requirement = requirementKey(entry);
  return (
    <View style={styles.entry}>
      <Text style={type.bodyStrong}>{title}</Text>
      <Text style={type.secondary}>{body}</Text>
      {requirement && <Text style={type.caption}>{t(requirement)}</Text>}
      {entry.docs && (
        <LearnMore
          slug={entry.docs}
          placement={placement}
          bare
          onOpen={() => trackEvent('whatsnew', 'learn-more', entry.id)}
        />
      )}
      <ForumLink place={whatsNewEntryPlace(entry.id)} bare />
    </View>
  );
}

const useStyles = makeStyles(() => ({ entry: { gap: 4 } }));
