/*
 * Shows the archived conversations, either as a screen of their own or as a pane in the split
 * layout, with one list component behind both. The list is asked of the engine as a whole and kept
 * in local state, then asked for again when one of several signals changes. Rows open a
 * conversation, restore it, or on a long press hand it to a menu that the list holds for all of
 * them. Opening and closing that menu is itself one of the signals.
 */
import { type Href, useGlobalSearchParams, usePathname } from 'expo-router';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue, useThreadsValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { threadRowRoute } from '../../../messaging/thread-routes';
import type { Thread } from '../../../storage';
import {
  AVATAR_GUTTER,
  Avatar,
  BackButton,
  Callsign,
  goBack,
  hapticHold,
  LongList,
  makeStyles,
  mouseFirst,
  NothingSelected,
  Panel,
  PanelDivider,
  pushRow,
  type RowSelection,
  rowSelection,
  Touchable,
  useNow,
  useRowOpener,
  useScreenFocused,
  useShared,
  useSplitLayout,
  useTheme,
} from '../../../ui';
import { ListRow } from '../../threads/list-row';
import { threadName } from '../conversation/thread-names';
import { activityAge } from './listed-threads';
import { ThreadMenu } from './thread-menu';
import { STATION_KINDS } from './thread-row';

/** The conversations that were put away. */
export function ArchivedScreen() {
  // The split layout gets a placeholder here, so that the list isn't shown twice next to its pane.
  return useSplitLayout() ? <NothingSelected section="archived" /> : <ArchivedList />;
}

/** The same beside the open conversation. */
export function ArchivedListPane() {
  const selection = rowSelection(usePathname(), useGlobalSearchParams());
  return <ArchivedList pane selection={selection} openRow={useRowOpener('archived')} />;
}

/**
 * Without these the list acts as a full screen: it has a back button, marks no row as selected and
 * opens rows with `pushRow`.
 */
interface ArchivedListProps {
  readonly pane?: boolean;
  readonly selection?: Pick<RowSelection, 'threadId' | 'net'>;
  readonly openRow?: (href: Href) => void;
}

function ArchivedList({ pane = false, selection, openRow = pushRow }: ArchivedListProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const insets = useSafeAreaInsets();
  // Closing only sets `open` to false and keeps the thread, so the menu stays mounted with its
  // content while it goes away. Null means that no menu was opened yet.
  const [menu, setMenu] = useState<{ readonly thread: Thread; readonly open: boolean } | null>(null);
  const threads = useArchived(pane, menu);
  // A route names the open conversation by its thread id or, for a net, by the net's name, so
  // either match selects the row. With no selection both sides are compared with undefined and
  // nothing matches.
  const rows = useMemo(
    () =>
      threads.map((thread) => ({
        id: thread.id,
        thread,
        selected: thread.id === selection?.threadId || (thread.kind === 'net' && thread.peer === selection?.net),
      })),
    [threads, selection?.threadId, selection?.net],
  );
  // This and `renderRow` keep their identity between renders, so the list gets a new row renderer
  // only when `openRow` changes.
  const openMenu = useCallback((thread: Thread) => setMenu({ thread, open: true }), []);
  const renderRow = useCallback(
    (row: ArchivedThread, isFirst: boolean) => (
      <ArchivedRow row={row} first={isFirst} open={openRow} openMenu={openMenu} />
    ),
    [openRow, openMenu],
  );
  // The copy in the list is preferred because it is the newer one. A conversation restored from
  // its own menu leaves the list, and then the copy taken at the long press keeps the menu from
  // vanishing while it is open.
  const menuThread = threads.find(({ id }) => id === menu?.thread.id) ?? menu?.thread;
  return (
    <View style={[styles.screen, { paddingTop: insets.top }]}>
      <View style={styles.header}>
        {!pane && <BackButton onPress={goBack} />}
        <View>
          <Text role="heading" aria-level={1} style={type.screenTitle}>
            {t('archived.title')}
          </Text>
          <Text style={type.caption}>
            {threads.length === 0 ? t('archived.none') : t('archived.count', { count: threads.length })}
          </Text>
        </View>
      </View>
      {rows.length === 0 ? (
        <Text style={styles.empty}>{t(mouseFirst() ? 'archived.empty.mouse' : 'archived.empty')}</Text>
      ) : (
        <Panel style={styles.panel}>
          <LongList data={rows} keyOf={rowId} renderRow={renderRow} rowHeight={62} />
        </Panel>
      )}
      {menu && menuThread && (
        <ThreadMenu
          thread={menuThread}
          title={threadName(menuThread)}
          visible={menu.open}
          onClose={() => setMenu({ ...menu, open: false })}
        />
      )}
    </View>
  );
}

/** The station doesn't tell what other devices change of them. That is asked for with their menu. */
function useArchived(pane: boolean, menu: unknown): readonly Thread[] {
  // Returns the last answer, which is empty until the first one arrives. So the screen says that
  // there are none while it is still waiting.
  const archivedThreads = useEngineValue((engine) => engine.archivedThreads);
  const ready = useEngineValue((engine) => engine.ready);
  // `count` and `changedAt` are not read by the effect. They are there to make it run again, as
  // are `ready` and `menu`, whose object is a new one at each opening and closing.
  const count = useThreadsValue((view) => view.archivedCount);
  const changedAt = useThreadsValue((view) => view.changedAt);
  const focused = useScreenFocused();
  // A pane counts as shown all the time, while a screen does so only when focused. Coming back to
  // the screen therefore asks again.
  const shown = pane || focused;
  const [threads, setThreads] = useState<readonly Thread[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again whenever the answer may be another one
  useEffect(() => {
    // A hidden screen asks for nothing and keeps the rows it had.
    if (!shown) return;
    // Each run has its own flag, which the cleanup clears. When two questions overlap, the answer
    // to the earlier one is dropped even if it comes last, and nothing is set after unmounting.
    let wanted = true;
    const keep = (answer: readonly Thread[]) => {
      if (wanted) setThreads(answer);
    };
    detached('archived.archivedThreads', archivedThreads().then(keep));
    return () => {
      wanted = false;
    };
  }, [shown, ready, count, changedAt, menu, archivedThreads]);
  return threads;
}

interface ArchivedThread {
  readonly id: string;
  readonly thread: Thread;
  readonly selected: boolean;
}

/**
 * Stands outside the component so that the list gets the same function at each render.
 */
function rowId({ id }: ArchivedThread): string {
  return id;
}

interface ArchivedRowProps {
  readonly row: ArchivedThread;
  readonly first: boolean;
  readonly open: (href: Href) => void;
  readonly openMenu: (thread: Thread) => void;
}

function ArchivedRow({ row: { thread, selected }, first, open, openMenu }: ArchivedRowProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Restoring doesn't take the row out by itself. It stays until `useArchived` has a new answer
  // without it.
  const setArchived = useEngineValue((engine) => engine.setArchived);
  const { id, kind, peer, displayName, lastMessageText } = thread;
  // An empty display name falls back to the peer here, whereas an empty last message is kept as it
  // is below: only null or undefined there means that there is no message.
  const name = displayName || peer;
  const preview = lastMessageText ?? t('archived.noMessages');

  // The whole thread goes to the menu, not just its id, so that the list can still show the menu
  // after the row is gone.
  function hold() {
    hapticHold();
    openMenu(thread);
  }

  return (
    <View>
      {!first && <PanelDivider inset={14 + AVATAR_GUTTER} />}
      <ListRow
        label={`${name}, ${preview}`}
        selected={selected}
        onPress={() => open(threadRowRoute(id) as Href)}
        onLongPress={hold}
        end={
          <>
            <Text style={type.dataStrong}>{activityAge(thread, useNow(true))}</Text>
            <Touchable
              role="button"
              style={shared.miniButton}
              onPress={() => detached('archived.setArchived', setArchived(id, false))}
            >
              <Text style={shared.miniButtonText}>{t('archived.restore')}</Text>
            </Touchable>
          </>
        }
      >
        <View style={styles.content}>
          <Avatar kind={kind} label={name} muted={thread.muted} />
          <View style={styles.texts}>
            {STATION_KINDS.has(kind) ? (
              <Callsign value={name} />
            ) : (
              <Text numberOfLines={1} style={type.callsign}>
                {name}
              </Text>
            )}
            <Text numberOfLines={1} style={type.secondary}>
              {preview}
            </Text>
          </View>
        </View>
      </ListRow>
    </View>
  );
}

/**
 * `minWidth: 0` lets the text column get narrower than its content, so long names and previews are
 * cut to one line and leave room for the age and the button.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  header: { flexDirection: 'row', alignItems: 'center', gap: 16, paddingHorizontal: 18, paddingVertical: 12 },
  panel: { marginBottom: 14 },
  empty: { ...type.body, color: colors.neutral700, paddingHorizontal: 24, paddingVertical: 20 },
  content: { flexDirection: 'row', alignItems: 'center', gap: 11 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
}));
