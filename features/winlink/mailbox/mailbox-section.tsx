/*
 * Shows the mailbox: a button that asks for the list, the entries of the latest list and, below
 * them, mails that were read but match no entry of it. The list and the reads both come from
 * `desk.state`; `readForEntry` pairs them and `earlierReads` takes what is left over. Which mails
 * are unfolded is kept at the top and outlives a list. The armed delete and the forward target are
 * kept in `InboxEntries`, whose key is the time of the list, so a new list drops them.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  fonts,
  makeStyles,
  PanelDivider,
  SectionHeading,
  Touchable,
  usePassingState,
  useShared,
  useTheme,
} from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { CommandButton } from '../../services/command-button';
import type { MailProps } from '../use-winlink-desk';
import type { MailRead, WinlinkState } from '../winlink-state';
import { MailboxEntry } from './mailbox-entry';
import { ReadBody } from './read-body';
import { earlierReads, readForEntry, senderName } from './read-mail';

/**
 * In milliseconds: an armed DELETE is given 4 seconds for its second press.
 */
const ARMED_MS = 4000;

export function MailboxSection({ desk, onReply }: MailProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { commands, state, now, address } = desk;
  // `inbox` is null while there is no list, which is not the same as a list without entries: the
  // first shows nothing about a list, the second shows the text for an empty mailbox.
  const { inbox, reads, waiting } = state;
  // Kept here and not in `InboxEntries`, which is mounted anew for each list. A mail that drops
  // out of the list thus moves to the earlier ones as open or closed as it was.
  const unfolded = useUnfoldedReads(reads);
  // Without a list nothing is paired, so this holds all reads that aren't deleted.
  const earlier = earlierReads(inbox, reads);
  return (
    <>
      <SectionHeading
        label={t('winlink.mailbox.heading')}
        info={{ text: t('winlink.mailbox.info'), placement: 'winlink-mailbox' }}
      />
      <View style={shared.block}>
        {waiting && (
          <Text>
            <Text style={styles.waiting}>{t('winlink.mailbox.waiting', { count: waiting.count })}</Text>
            <Text style={type.caption}>{`  ${relativeAgePhrase(waiting.at, now)}`}</Text>
          </Text>
        )}
        <CommandButton
          tone="main"
          label={t('winlink.mailbox.check')}
          sending={commands.sending === 'list'}
          disabled={desk.isClosed || desk.isAwaited('L')}
          onPress={() => commands.send('list')}
        />
        <CommandPreview addressee={address} text={commands.textOf('list')} />
        <SendStatus message={desk.sent('L')} label="L" isClosed={desk.isClosed} />
        {inbox && (
          <Text style={type.caption}>
            {t(inbox.entries.length === 0 ? 'winlink.mailbox.empty' : 'winlink.mailbox.listedAt', {
              age: relativeAgePhrase(inbox.at, now),
            })}
          </Text>
        )}
        {inbox && <InboxEntries key={inbox.at} desk={desk} inbox={inbox} unfolded={unfolded} onReply={onReply} />}
        {earlier.length > 0 && (
          <View style={styles.entry}>
            <PanelDivider />
            <Text style={type.caption}>{t('winlink.mailbox.earlier')}</Text>
          </View>
        )}
        {earlier.map((read) => (
          <EarlierRead
            key={read.id}
            desk={desk}
            read={read}
            open={unfolded.isOpen(read)}
            onToggle={() => unfolded.toggle(read)}
            onReply={onReply}
          />
        ))}
      </View>
    </>
  );
}

interface InboxEntriesProps extends MailProps {
  readonly inbox: NonNullable<WinlinkState['inbox']>;
  readonly unfolded: UnfoldedReads;
}

/** One list of the mailbox. What is begun at a number of it ends with it: in the next one the number means another mail. */
function InboxEntries({ desk, inbox, unfolded, onReply }: InboxEntriesProps) {
  const styles = useStyles();
  // One number for the whole list, so arming entry 5 disarms entry 2.
  const deleting = useArmedDelete(desk.commands.sending);
  // One number as well: opening the form at entry 5 closes the one at entry 2, and the recipient
  // typed there is gone.
  const [forwardTarget, setForwardTarget] = useState<number | null>(null);
  return inbox.entries.map((entry) => {
    // Needs the time of the list because numbers count only within one. A mail read from this list
    // is matched by its number, and by its subject if that is known; one read from another list by
    // subject and date.
    const read = readForEntry(entry, inbox.at, desk.state.reads);
    return (
      <View key={entry.number} style={styles.entry}>
        <PanelDivider />
        <MailboxEntry
          desk={desk}
          entry={entry}
          listedAt={inbox.at}
          read={read}
          open={read !== null && unfolded.isOpen(read)}
          armed={deleting.armed === entry.number}
          onArm={() => deleting.arm(entry.number)}
          forwards={forwardTarget === entry.number}
          onForward={(open) => setForwardTarget(open ? entry.number : null)}
          onToggle={() => read && unfolded.toggle(read)}
          onReply={onReply}
        />
      </View>
    );
  });
}

type UnfoldedReads = ReturnType<typeof useUnfoldedReads>;

/** The newest mail opens by itself, any other when it is asked for. */
function useUnfoldedReads(reads: readonly MailRead[]) {
  // Holds only what was pressed, by the mail's id and not its number, which changes from list to
  // list.
  const [picked, setPicked] = useState<ReadonlyMap<string, boolean>>(new Map());
  // Relies on the reads coming newest first, as `MailboxTalk.mails` gives them.
  const newest = reads.find(({ deleted }) => !deleted);
  // A stored false counts, so the newest mail stays closed once it was closed. Say A is the newest
  // and B was opened by hand: when C arrives, C opens, A folds unless it was pressed, and B stays
  // open.
  const isOpen = ({ id }: MailRead) => picked.get(id) ?? id === newest?.id;
  return {
    isOpen,
    // Copies the map, since React wouldn't render again for the same object. It stores the
    // opposite of what is on screen, so the first press on the newest mail stores false.
    toggle: (read: MailRead) => setPicked(new Map(picked).set(read.id, !isOpen(read))),
  };
}

/** What is deleted can't be had back, so it takes a second press, soon. */
function useArmedDelete(sending: string | null) {
  const [armed, setArmed] = usePassingState<number>(ARMED_MS);
  // Sending any command disarms, also one from another row, and so does the confirmed delete
  // itself. State is set while rendering, which React permits for a component's own state; the
  // condition fails once `armed` is null, so this doesn't loop.
  if (armed !== null && sending !== null) setArmed(null);
  return { armed, arm: setArmed };
}

interface EarlierReadProps extends MailProps {
  readonly read: MailRead;
  readonly open: boolean;
  readonly onToggle: () => void;
}

/** Mail that is in no list any more. Its number means another one by now. */
function EarlierRead({ desk, read, open, onToggle, onReply }: EarlierReadProps) {
  const { type } = useTheme();
  const t = useT();
  const { subject, from, at } = read;
  // Without a known sender the caption leaves out the name and the mail can't be answered.
  const sender = from === null ? null : senderName(from);
  // The reply goes out with the number null, which makes `SendSection` write a new mail instead of
  // answering by number. No `onReadAgain` is passed, as the old number can't be used to ask for
  // this mail.
  return (
    <View style={{ gap: 8 }}>
      <Touchable role="button" aria-expanded={open} scaleTo={1} onPress={onToggle}>
        <Text numberOfLines={open ? undefined : 1} style={type.bodyStrong}>
          {subject || t('winlink.read.noSubject')}
        </Text>
        <Text style={type.caption}>
          {[sender !== null && t('winlink.read.from', { sender }), relativeAgePhrase(at, desk.now)]
            .filter(Boolean)
            .join(' · ')}
        </Text>
      </Touchable>
      {open && (
        <ReadBody
          desk={desk}
          read={read}
          showFrom={false}
          onReply={sender === null ? null : () => onReply({ number: null, from: sender, subject: subject ?? '' })}
          onClose={onToggle}
        />
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  waiting: { fontFamily: fonts.heading, fontSize: 20, lineHeight: 25, color: colors.text },
  entry: { gap: 10 },
}));
