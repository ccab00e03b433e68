import { View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { noteApp } from '../../foundation/logs/app-log';
import { askForumHandoff } from '../../foundation/remote/forum-handoff';
import { type ForumPlace, forumLinkUrl, useForumLink } from '../../foundation/remote/forum-links';
import { trackEvent } from '../../foundation/reports/analytics';
import type { MessageKey } from '../../i18n/catalog';
import { makeStyles } from '../theme';
import { Touchable } from '../touchable';
import { appVersion } from './docs-url';
import { ExternalLabel } from './external-label';
import { openExternal } from './external-links';

/** Opens a forum address, signed in where the account allows it. */
export async function openForum(address: string): Promise<void> {
  const answer = await askForumHandoff(address);
  if (answer.kind === 'plain' && answer.why) noteApp('app', `forum link opened without signing in: ${answer.why}`);
  await openExternal(answer.kind === 'handoff' ? answer.url : address);
}

/** The action that opens the forum's page about a place, or null while it has none. */
export function useOpenForumLink(place: ForumPlace): (() => void) | null {
  const link = useForumLink(place);
  if (!link) return null;
  return () => {
    trackEvent('forum', 'open', place);
    void openForum(forumLinkUrl(link, place, appVersion()));
  };
}

interface ForumLinkProps {
  readonly place: ForumPlace;
  readonly label?: MessageKey;
  /** Without the row around it. */
  readonly bare?: boolean;
  readonly center?: boolean;
}

/** The link to the forum's page about a place; nothing while the place has none. */
export function ForumLink({ place, label = 'forum.discuss', bare = false, center = false }: ForumLinkProps) {
  const styles = useStyles();
  const t = useT();
  const open = useOpenForumLink(place);
  if (!open) return null;
  const link = (
    <Touchable
      role="link"
      hitSlop={8}
      onPress={open}
      style={({ pressed }) => [center ? styles.centred : styles.link, pressed && styles.pressed]}
    >
      <ExternalLabel text={t(label)} />
    </Touchable>
  );
  return bare ? link : <View style={styles.row}>{link}</View>;
}

const useStyles = makeStyles(() => ({
  row: { paddingHorizontal: 16, paddingVertical: 8 },
  link: { alignSelf: 'flex-start' },
  centred: { alignSelf: 'center' },
  pressed: { opacity: 0.6 },
}));
