/*
 * Lists the messages that wait for their station to be heard, and lets the operator open one or
 * stop its waiting. The engine supplies the watches, and the messages they name are looked up
 * separately and joined by id while rendering. The same list serves as a full screen and as a
 * pane; the pane adds the selection and its own way of opening rows.
 */
import { type Href, useGlobalSearchParams, usePathname } from 'expo-router';
import { useEffect, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { dateShort } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { messageInThreadHref } from '../../../messaging/thread-routes';
import { describeWatch, type HeardWatch } from '../../../messaging/watches';
import type { Message } from '../../../storage';
import {
  Callsign,
  GroupBody,
  makeStyles,
  mouseFirst,
  NothingSelected,
  pushRow,
  type RowSelection,
  rowSelection,
  SettingsGroup,
  SettingsPage,
  Touchable,
  useClock,
  useNow,
  useRowOpener,
  useShared,
  useSplitLayout,
  useTheme,
} from '../../../ui';
import { ListRow } from '../../threads/list-row';

/** Failed messages that are sent again when their station is heard. */
export function WaitingScreen() {
  // In a split layout the list stands in the pane, so this place only says that nothing is
  // selected.
  return useSplitLayout() ? <NothingSelected section="waiting" /> : <WaitingList />;
}

/** The same beside the conversation of the one that is open. */
export function WaitingListPane() {
  const selection = rowSelection(usePathname(), useGlobalSearchParams());
  return <WaitingList pane selection={selection} openRow={useRowOpener('waiting')} />;
}

/**
 * All optional: without them the list is a screen with a way back, no row selected, and rows that
 * open through pushRow.
 */
interface WaitingListProps {
  readonly pane?: boolean;
  readonly selection?: RowSelection;
  readonly openRow?: (href: Href) => void;
}

function WaitingList({ pane = false, selection, openRow = pushRow }: WaitingListProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const watches = useEngineValue((engine) => engine.heardWatches);
  const messages = useWatchedMessages(watches);
  const now = useNow(watches.length > 0);
  return (
    <SettingsPage title={t('waiting.title')} back={!pane}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <View style={shared.block}>
          <Text style={type.secondary}>{t('waiting.intro')}</Text>
        </View>
        <SettingsGroup>
          {watches.length === 0 && (
            <GroupBody>
              <Text style={type.secondary}>{t(mouseFirst() ? 'waiting.empty.mouse' : 'waiting.empty')}</Text>
            </GroupBody>
          )}
          {watches
            .toSorted((a, b) => a.armedAt - b.armedAt)
            .map((watch) => {
              // Null until the lookup has answered, and also when no message was found. The row
              // still shows its peer and tries then, and can still be stopped, but not opened.
              const message = messages.get(watch.messageId) ?? null;
              return (
                <WatchRow
                  key={watch.messageId}
                  watch={watch}
                  message={message}
                  now={now}
                  selected={isOpen(message, selection)}
                  open={openRow}
                />
              );
            })}
        </SettingsGroup>
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * A selection without a message id fits every waiting message of its thread. With two of them
 * waiting in the open thread, both rows are marked; once the selection names one, only that row
 * is.
 */
function isOpen(message: Message | null, selection: RowSelection | undefined): boolean {
  if (!message || !selection || message.threadId !== selection.threadId) return false;
  return selection.messageId === null || selection.messageId === message.id;
}

/** The watches only name their messages. */
function useWatchedMessages(watches: readonly HeardWatch[]): ReadonlyMap<string, Message> {
  const messageById = useEngineValue((engine) => engine.messageById);
  const [messages, setMessages] = useState<ReadonlyMap<string, Message>>(new Map());
  useEffect(() => {
    // Turns false when the watches change or the list goes away, so a late answer for old watches
    // is dropped.
    let wanted = true;
    const keep = (found: readonly (Message | null)[]) => {
      // Messages that weren't found are left out, so a lookup by their id gives undefined and the
      // row falls back to null.
      if (wanted) setMessages(new Map(found.flatMap((message) => (message ? [[message.id, message]] : []))));
    };
    // The messages are asked for side by side and stored in one go, so the rows fill in together.
    // The map is replaced as a whole, which also drops messages whose watches are gone.
    const asked = watches.map(({ messageId }) => messageById(messageId));
    detached('waiting.messageById', Promise.all(asked).then(keep));
    return () => {
      wanted = false;
    };
  }, [watches, messageById]);
  return messages;
}

interface WatchRowProps {
  readonly watch: HeardWatch;
  readonly message: Message | null;
  readonly now: number;
  readonly selected: boolean;
  readonly open: (href: Href) => void;
}

/**
 * The button for stopping sits in the row's end slot and works by the watch's message id, so it
 * doesn't depend on the message having been loaded.
 */
function WatchRow({ watch, message, now, selected, open }: WatchRowProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const stopWaitingForHeard = useEngineValue((engine) => engine.stopWaitingForHeard);
  // Used twice, as the caption and as the last part of the row's label, where a message that is
  // still missing is filtered out.
  const tries = useTriesText(watch, now);
  return (
    <ListRow
      label={[watch.peer, message?.text, tries].filter(Boolean).join(', ')}
      selected={selected}
      disabled={message === null}
      onPress={() => message && open(messageInThreadHref(message))}
      end={
        <Touchable
          role="button"
          style={shared.miniButton}
          onPress={() => detached('waiting.stop', stopWaitingForHeard(watch.messageId))}
        >
          <Text style={shared.miniButtonText}>{t('waiting.stop')}</Text>
        </Touchable>
      }
    >
      <View style={styles.texts}>
        <Callsign value={watch.peer} />
        {message && (
          <Text numberOfLines={2} style={type.body}>
            {message.text}
          </Text>
        )}
        <Text style={type.caption}>{tries}</Text>
      </View>
    </ListRow>
  );
}

/** How often it is still tried, and what holds the next try up. */
function useTriesText(watch: HeardWatch, now: number): string {
  const t = useT();
  const { clock } = useClock();
  // The current time is passed in from the list, so all rows are judged against the same moment.
  const { trying, triesLeft, holdingUntil, expiresAt } = describeWatch(watch, now);
  const tries = t('waiting.tries', { count: triesLeft, date: dateShort(expiresAt, now) });
  // A try under way outranks a hold: if both are reported, only the trying is mentioned. Otherwise
  // a hold adds the time it ends, and without one the tries left and the expiry date stand alone.
  if (trying) return `${tries} · ${t('waiting.trying')}`;
  return holdingUntil === null ? tries : `${tries} · ${t('waiting.holding', { time: clock(holdingUntil) })}`;
}

const useStyles = makeStyles(() => ({
  texts: { gap: 2 },
}));
