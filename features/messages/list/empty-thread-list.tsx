/*
 * Explains why a conversation list is empty and offers a way on where there is one. The choice of
 * words is a plain function of the kinds, the typed filter and the connection, and the component
 * only lays out its result. The reasons are tried from the most specific to the general one, and
 * the first that fits wins. Only the last of them, when no filter is to blame, may give way to a
 * request for the station's position.
 */
import { type Href, useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import type { ThreadKind } from '../../../storage';
import { makeStyles, Touchable, useShared } from '../../../ui';
import { useIsConnected, useIsPlaceMissed } from '../../location/nothing-heard';
import { SetPositionButton } from '../../location/set-position';
import { SHORTEST_QUERY } from './search-results';
import type { ThreadKindOption } from './thread-kinds';

interface EmptyStateProps {
  readonly options: readonly ThreadKindOption[];
  readonly kinds: ReadonlySet<ThreadKind>;
  /** What was typed above the list. */
  readonly filter: string;
}

/** What the list says in place of conversations: mostly that the filters hide them. */
export function EmptyState(props: EmptyStateProps) {
  const styles = useStyles();
  const shared = useShared();
  const router = useRouter();
  const { title, body, button, isQuiet = false } = emptyTexts(props, useIsConnected(), useT());
  // The hook stands before `&&` so that it runs at each render. The other way round, React's order
  // of hooks would change with `isQuiet`. A missing place replaces only the body: the title and
  // the button stay.
  const isPlaceMissed = useIsPlaceMissed() && isQuiet;
  return (
    <View style={styles.empty}>
      <Text style={styles.title}>{title}</Text>
      {isPlaceMissed ? <PlaceMissed /> : body && <Text style={styles.body}>{body}</Text>}
      {button && (
        <Touchable role="button" style={[shared.smallButton, styles.button]} onPress={() => router.push(button.href)}>
          <Text style={shared.smallButtonText}>{button.label}</Text>
        </Touchable>
      )}
    </View>
  );
}

function PlaceMissed() {
  const styles = useStyles();
  const t = useT();
  return (
    <>
      <Text style={styles.body}>{t('place.unknown')}</Text>
      <SetPositionButton />
    </>
  );
}

interface EmptyTexts {
  readonly title: string;
  /** No filter hides anything: nothing has come in. */
  readonly isQuiet?: boolean;
  /**
   * Left undefined for a search that is long enough, where the title says it all.
   */
  readonly body?: string;
  readonly button?: { readonly label: string; readonly href: Href } | false;
}

/**
 * The order matters. With no kind chosen a search can't find anything either, so that comes first,
 * and a search is named as the reason before the kinds are.
 */
function emptyTexts({ options, kinds, filter }: EmptyStateProps, isConnected: boolean, t: Translate): EmptyTexts {
  if (kinds.size === 0) return { title: t('messages.empty.noKinds.title'), body: t('messages.empty.noKinds.body') };

  // Spaces alone count as no search. The hint is added only while the trimmed text is shorter than
  // `SHORTEST_QUERY`.
  const query = filter.trim();
  if (query !== '') {
    return {
      title: t('search.noMatch', { query }),
      body: query.length < SHORTEST_QUERY ? t('search.hint') : undefined,
    };
  }

  // False when several kinds are chosen, and undefined when the single one is not among the
  // options. Both go on to the checks below.
  const only = kinds.size === 1 && options.find(({ kind }) => kinds.has(kind));
  if (only) return onlyKindTexts(only, t);

  // Only kinds that hold something and are switched off are named. With sms at 3 and net at 0,
  // both off, the text names sms alone, and `count` is 1: it counts kinds, not conversations.
  const hidden = options.filter(({ kind, count }) => count > 0 && !kinds.has(kind));
  if (hidden.length > 0) {
    const names = hidden.map(({ labelKey }) => t(labelKey)).join(t('messages.empty.hidden.join'));
    return {
      title: t('messages.empty.hidden.title'),
      body: t('messages.empty.hidden.body', { count: hidden.length, kinds: names }),
    };
  }
  // The one result that sets `isQuiet`. An empty single kind is answered above and so never asks
  // for a position.
  return {
    isQuiet: true,
    title: t('messages.empty.quiet.title'),
    body: t(isConnected ? 'messages.empty.quiet.body' : 'radio.nothingConnected'),
    button: { label: t('messages.sendFirst'), href: '/compose' },
  };
}

/**
 * Kinds without words of their own are put together from the label and detail of their option, so
 * a new kind needs no case here.
 */
function onlyKindTexts({ kind, labelKey, detailKey }: ThreadKindOption, t: Translate): EmptyTexts {
  switch (kind) {
    case 'sms':
      return {
        title: t('messages.empty.sms.title'),
        body: t('messages.empty.sms.body'),
        button: { label: t('messages.textPhone'), href: '/compose' },
      };
    case 'net':
      return {
        title: t('messages.empty.net.title'),
        body: t('messages.empty.net.body'),
        button: { label: t('messages.browseGroups'), href: '/groups' },
      };
    case 'bulletin':
      return { title: t('messages.empty.bulletin.title'), body: t('messages.empty.bulletin.body') };
    default:
      return { title: t('messages.empty.only.title', { label: t(labelKey) }), body: t(detailKey) };
  }
}

const useStyles = makeStyles(({ colors, type }) => ({
  empty: { alignItems: 'center', paddingHorizontal: 28, paddingVertical: 48, gap: 6 },
  // What was typed may be one long word, which breaks only where the width is limited.
  title: { ...type.navTitle, textAlign: 'center', maxWidth: '100%' },
  body: { ...type.body, color: colors.neutral700, textAlign: 'center', maxWidth: 380 },
  button: { marginTop: 14 },
}));
