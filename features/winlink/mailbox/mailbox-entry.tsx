/*
 * Draws one row of the mailbox list: the subject with its facts, the buttons to read, forward and
 * delete, and below them the mail's text or the form that forwards it. Whether the row is open,
 * armed or forwarding is held by the parent and comes in as props; only the recipient typed into
 * the form is state of its own. Commands leave through `desk.commands.send`, and the same desk
 * reports which of them are sending, awaited or sent, which in turn disables the buttons.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, makeStyles, radius, Touchable, useClock, useTheme } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { Field } from '../field';
import { BUTTON_ROW, SmallButton } from '../small-button';
import type { DeskProps, MailProps } from '../use-winlink-desk';
import type { InboxEntry, MailRead } from '../winlink-state';
import { ReadBody } from './read-body';
import { senderName } from './read-mail';

interface MailboxEntryProps extends MailProps {
  readonly entry: InboxEntry;
  /**
   * The time of the list that `number` counts in. The row compares it with the last L command and
   * with its own sent messages, to tell what belongs to another list.
   */
  readonly listedAt: number;
  /**
   * Null until the mail was read. The title can't be pressed then, and READ stands in place of
   * OPEN and CLOSE.
   */
  readonly read: MailRead | null;
  readonly open: boolean;
  /** The next press on its DELETE deletes. */
  readonly armed: boolean;
  /**
   * Called by the first press on DELETE, which sends nothing.
   */
  readonly onArm: () => void;
  /** The form that forwards it is open. */
  readonly forwards: boolean;
  /**
   * Gets the state that is wanted, not a toggle: true opens the form, false closes it.
   */
  readonly onForward: (open: boolean) => void;
  readonly onToggle: () => void;
}

/** One message of the mailbox. */
export function MailboxEntry(props: MailboxEntryProps) {
  const { desk, entry, listedAt, read, open, armed, onArm, forwards, onForward, onToggle, onReply } = props;
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { dateTime } = useClock();
  const { commands } = desk;
  const { number, subject, at, atRaw, bytes, complete, deleted } = entry;
  const values = { number: String(number) };
  // Names this one sending, so that `commands.sending` can be matched to a row. For number 3 it is
  // "read:3", and only row 3 shows progress.
  const reading = { as: `read:${number}` };
  // Holds back READ as well as the button in the mail's text that reads it again, so that R3 isn't
  // sent twice while its answer is due.
  const isReadAwaited = desk.isAwaited(`R${number}`);
  // Covers the three commands that carry this number, such as R3, K3 and F3. The status below is
  // shown only if the message is no older than the list, since an earlier K3 was about whatever
  // had number 3 before.
  const sent = desk.sent(`R${number}`, `K${number}`, `F${number}`);
  // Once Winlink makes a new list, the number may mean another mail, which is only safe to read.
  const isClosed = desk.isClosed || (desk.sent('L')?.createdAt ?? 0) > listedAt;

  // Parts that don't apply are false and get filtered out before joining. The size is checked
  // against null, so 0 bytes would still be shown. A date that couldn't be read appears as it
  // came.
  const facts = [
    at === null ? `${atRaw}Z` : dateTime(at),
    bytes !== null && t('winlink.mailbox.bytes', { size: bytes }),
    deleted && t('winlink.mailbox.deleted'),
    !complete && t('winlink.mailbox.incomplete'),
  ];
  // A deleted entry stays in its place, faded and struck through, but loses its buttons and the
  // form. `readForEntry` gives no mail for it either, so its title can't be pressed.
  return (
    <View style={[styles.entry, deleted && styles.deleted]}>
      <View style={styles.number}>
        <Text style={styles.numberText}>{number}</Text>
      </View>
      <View style={styles.content}>
        <Touchable
          role={read ? 'button' : undefined}
          aria-expanded={read ? open : undefined}
          disabled={!read}
          scaleTo={1}
          onPress={onToggle}
        >
          <Text numberOfLines={open ? undefined : 2} style={[type.bodyStrong, deleted && styles.struck]}>
            {subject || t('winlink.read.noSubject')}
          </Text>
          <Text style={type.caption}>{facts.filter(Boolean).join(' · ')}</Text>
        </Touchable>
        {!deleted && (
          <View style={BUTTON_ROW}>
            {read ? (
              <SmallButton label={t(open ? 'winlink.mailbox.close' : 'winlink.mailbox.open')} onPress={onToggle} />
            ) : (
              <SmallButton
                label={t('winlink.mailbox.read')}
                sending={commands.sending === reading.as}
                disabled={desk.isClosed || isReadAwaited}
                onPress={() => commands.send('read', values, reading)}
              />
            )}
            <SmallButton
              label={t('winlink.mailbox.forward')}
              disabled={isClosed}
              onPress={() => onForward(!forwards)}
            />
            <SmallButton
              tone={armed ? 'danger' : 'normal'}
              label={t(armed ? 'winlink.mailbox.deleteArmed' : 'winlink.mailbox.delete')}
              sending={commands.sending === `delete:${number}`}
              disabled={isClosed || desk.isAwaited(`K${number}`)}
              onPress={() => (armed ? commands.send('delete', values, { as: `delete:${number}` }) : onArm())}
            />
          </View>
        )}
        {sent && sent.createdAt >= listedAt && <SendStatus message={sent} thread={desk.messages} isClosed={isClosed} />}
        {read && open && (
          <ReadBody
            desk={desk}
            read={read}
            reading={commands.sending === reading.as}
            onReply={
              read.from === null
                ? null
                : () => onReply({ number, from: senderName(read.from ?? ''), subject: read.subject ?? '' })
            }
            onReadAgain={isReadAwaited ? 'awaited' : () => commands.send('read', values, reading)}
            onClose={onToggle}
          />
        )}
        {forwards && !deleted && (
          <ForwardForm desk={desk} isClosed={isClosed} number={number} onSent={() => onForward(false)} />
        )}
      </View>
    </View>
  );
}

interface ForwardFormProps extends DeskProps {
  readonly isClosed: boolean;
  readonly number: number;
  /**
   * Handed to `commands.send` along with the command. The row closes the form in it.
   */
  readonly onSent: () => void;
}

/**
 * Sends only when the recipient is more than blanks, the row isn't closed and no F command for
 * this number is awaited. The plain name "forward" is enough to show progress, because the list
 * keeps a single forward target and so has one form at most.
 */
function ForwardForm({ desk, isClosed, number, onSent }: ForwardFormProps) {
  const t = useT();
  // Lives as long as the form: closing and reopening it starts with an empty recipient.
  const [recipient, setRecipient] = useState('');
  const { commands, address } = desk;
  // Used for the preview and for sending alike, so both are made from the same recipient.
  const values = { number: String(number), recipient };
  return (
    <View style={{ gap: 8 }}>
      <Field
        autoFocus
        label={t('winlink.forward.to')}
        value={recipient}
        onChangeText={setRecipient}
        placeholder={t('winlink.send.toPlaceholder')}
        keyboardType="email-address"
      />
      <View style={BUTTON_ROW}>
        <SmallButton
          label={t('winlink.forward.send')}
          sending={commands.sending === 'forward'}
          disabled={isClosed || recipient.trim() === '' || desk.isAwaited(`F${number}`)}
          onPress={() => commands.send('forward', values, { onSent })}
        />
      </View>
      <CommandPreview addressee={address} text={commands.textOf('forward', values)} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  entry: { flexDirection: 'row', gap: 10 },
  deleted: { opacity: 0.5 },
  struck: { textDecorationLine: 'line-through' },
  number: {
    alignSelf: 'flex-start',
    minWidth: 24,
    alignItems: 'center',
    paddingHorizontal: 7,
    paddingVertical: 2,
    borderRadius: radius.pill,
    backgroundColor: colors.brand200,
  },
  numberText: { fontFamily: fonts.monoSemi, fontSize: 12, color: colors.brand700 },
  content: { flex: 1, minWidth: 0, gap: 8 },
}));
