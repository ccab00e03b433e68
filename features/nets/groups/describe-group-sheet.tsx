/*
 * Lets the user edit a group's description and hands the finished command to the caller. The typed
 * text is turned into a command on each render, and that one string feeds the byte count, the
 * preview line and the submit step, so what is shown is what goes out. Nothing is sent here:
 * onSend gets the command, then onClose is called.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { MAX_MESSAGE_TEXT, utf8Length } from '../../../core';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, Sheet, Touchable, useShared, useTheme } from '../../../ui';
import { CountedField } from '../check-ins/counted-field';
import { WireLine } from '../room/wire-line';
import { describeCommand } from './my-groups';

interface DescribeGroupSheetProps {
  readonly visible: boolean;
  readonly group: string;
  /** What the group says now. */
  readonly description: string | null;
  readonly onSend: (command: string) => void;
  readonly onClose: () => void;
}

/** Writes what stands beside a group in the list of all groups. */
export function DescribeGroupSheet({ visible, group, description, onSend, onClose }: DescribeGroupSheetProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const current = description ?? '';
  const [text, setText] = useState(current);
  // Remembers which props the text was last taken from. Setting state during render makes React
  // render again before the children show stale text, and the stored copy then equals the props,
  // which ends the loop. The text is reset on opening and also when the description changes while
  // the sheet is open, which drops what was typed.
  const [takenFrom, setTakenFrom] = useState({ visible, current });
  if (takenFrom.visible !== visible || takenFrom.current !== current) {
    setTakenFrom({ visible, current });
    if (visible) setText(current);
  }
  const command = describeCommand(group, text);
  // Measures the whole command, so whatever describeCommand puts around the text uses up room too.
  // Below zero, sending is blocked.
  const bytesLeft = MAX_MESSAGE_TEXT - utf8Length(command);
  const blocked = text.trim() === '' || text.trim() === current.trim() || bytesLeft < 0;
  const title = t('describeGroup.title', { group });

  function submit() {
    // The field's onEnter calls this without passing through the disabled button, so the check has
    // to stand here as well.
    if (blocked) return;
    onSend(command);
    onClose();
  }

  return (
    <Sheet visible={visible} onClose={onClose} label={title} keyboard style={styles.sheet}>
      <Text role="heading" aria-level={2} style={type.navTitle}>
        {title}
      </Text>
      <Text style={type.secondary}>{t('describeGroup.detail', { group })}</Text>
      <CountedField
        label={title}
        example={t('describeGroup.placeholder')}
        value={text}
        onChange={setText}
        bytesLeft={bytesLeft}
        onEnter={submit}
      />
      <WireLine text={command} lines={2} />
      <View style={styles.buttons}>
        <Touchable role="button" onPress={onClose} style={[shared.wideButton, styles.button]}>
          <Text style={shared.wideButtonText}>{t('common.cancel')}</Text>
        </Touchable>
        <Touchable
          role="button"
          disabled={blocked}
          onPress={submit}
          style={[shared.wideButton, styles.button, styles.send, blocked && styles.blocked]}
        >
          <Text style={[shared.wideButtonText, styles.sendText]}>{t('common.send')}</Text>
        </Touchable>
      </View>
    </Sheet>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  sheet: { gap: 10, paddingHorizontal: 18, paddingTop: 12 },
  buttons: { flexDirection: 'row', gap: 10, paddingTop: 4 },
  button: { flex: 1 },
  send: { borderColor: colors.brand500, backgroundColor: colors.brand500 },
  sendText: { color: colors.onBrand },
  blocked: { opacity: 0.45 },
}));
