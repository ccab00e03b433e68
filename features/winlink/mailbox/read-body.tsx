/*
 * Draws the text of a mail with its facts and buttons, for entries of the list and for earlier
 * mails alike. It keeps no state: the caller opens and closes it, and the callbacks it passes
 * decide which buttons appear.
 */
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useTheme } from '../../../ui';
import { MarkedPart } from '../marked-card';
import { BUTTON_ROW, SmallButton } from '../small-button';
import type { DeskProps } from '../use-winlink-desk';
import type { MailRead } from '../winlink-state';
import { senderName } from './read-mail';

interface ReadBodyProps extends DeskProps {
  readonly read: MailRead;
  /**
   * True unless given. `EarlierRead` turns it off because its title already names the sender.
   */
  readonly showFrom?: boolean;
  /** It is being asked for once more. */
  readonly reading?: boolean;
  /** Null where nobody can be answered. */
  readonly onReply: (() => void) | null;
  /** "awaited" while it has been asked for again. */
  readonly onReadAgain?: (() => void) | 'awaited';
  /**
   * Only folds the text and sends nothing, so its button works while the desk is closed too.
   */
  readonly onClose: () => void;
}

/** The text of a mail. */
export function ReadBody(props: ReadBodyProps) {
  const { desk, read, showFrom = true, reading = false, onReply, onReadAgain, onClose } = props;
  const { type } = useTheme();
  const t = useT();
  // The age counts from when the mail was heard, not from the mail's own date.
  const facts = [
    showFrom && read.from !== null && t('winlink.read.from', { sender: senderName(read.from) }),
    t('winlink.read.readAt', { age: relativeAgePhrase(read.at, desk.now) }),
  ];
  // `onReadAgain` has three cases: left out, there is no button; "awaited", the button is
  // disabled; a function, it can be pressed. The check inside `onPress` is still needed, since
  // TypeScript doesn't conclude from `disabled` that it is a function.
  return (
    <MarkedPart>
      <Text selectable style={type.caption}>
        {facts.filter(Boolean).join(' · ')}
      </Text>
      <Text selectable style={type.message}>
        {read.body}
      </Text>
      <View style={BUTTON_ROW}>
        {onReply && <SmallButton label={t('winlink.read.reply')} disabled={desk.isClosed} onPress={onReply} />}
        {onReadAgain && (
          <SmallButton
            label={t('winlink.mailbox.readAgain')}
            sending={reading}
            disabled={desk.isClosed || onReadAgain === 'awaited'}
            onPress={() => onReadAgain !== 'awaited' && onReadAgain()}
          />
        )}
        <SmallButton label={t('winlink.mailbox.close')} onPress={onClose} />
      </View>
    </MarkedPart>
  );
}
