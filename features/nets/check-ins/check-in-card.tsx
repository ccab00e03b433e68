/*
 * Draws the form that checks in to a net: the choice of door, notes, optional words, a preview of
 * the packet, the button and the state of what was sent. It keeps no state of its own. What is
 * typed or chosen goes back through the form's setters, and the packet, the bytes left and the
 * blocking come back from there on the next render.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { Chip, ChipRow, makeStyles, Touchable, useShared, useTheme } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import type { DirectoryNet, NetDoor } from '../nets-directory';
import { CountedField } from './counted-field';
import type { CheckInForm, CheckInProgress } from './use-check-in';

interface CheckInCardProps {
  readonly net: DirectoryNet;
  /**
   * Holds what is about to be sent, while progress tells of what was sent before; the two may
   * differ once the words are edited.
   */
  readonly form: CheckInForm;
  readonly progress: CheckInProgress;
}

/** Sends a check-in the way that its net asks for. */
export function CheckInCard({ net, form, progress }: CheckInCardProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The text field calls submit on Enter without passing the disabled button, so the guard inside
  // submit is what stops a blocked form there.
  const { door, chooseDoor, words, setWords, packet, bytesLeft, lacksRadio, blocked, failed, submit } = form;
  // Labels the chips when there are several doors and the plain line when there is one, so a
  // method reads the same in both.
  const method = ({ send, to }: NetDoor) => t('nets.net.method', { send, to });
  const way = wayNote(form);
  return (
    <View style={shared.block}>
      <Text role="heading" aria-level={2} style={type.navTitle}>
        {t('nets.net.checkIn')}
      </Text>
      {net.doors.length > 1 ? (
        <ChipRow label={t('nets.net.checkIn')}>
          {net.doors.map((one) => (
            <Chip key={one.id} label={method(one)} chosen={one.id === door.id} onPress={() => chooseDoor(one)} />
          ))}
        </ChipRow>
      ) : (
        <Text style={type.secondary}>{method(door)}</Text>
      )}
      {[door.note, net.howToNote].map(
        (note) =>
          note && (
            <Text key={note} style={type.caption}>
              {note}
            </Text>
          ),
      )}
      {door.wordsMayFollow && (
        <CountedField
          label={t('nets.net.words')}
          value={words}
          onChange={setWords}
          bytesLeft={bytesLeft}
          onEnter={submit}
        />
      )}
      <CommandPreview addressee={packet.to} text={packet.text} />
      {way && <Text style={[type.secondary, lacksRadio && styles.problem]}>{t(way)}</Text>}
      <Touchable
        role="button"
        disabled={blocked}
        onPress={submit}
        style={[shared.wideButton, styles.send, blocked && styles.blocked]}
      >
        <Text style={[shared.wideButtonText, styles.sendText]}>{t('nets.net.checkIn')}</Text>
      </Touchable>
      {failed && (
        <Text role="alert" style={[type.secondary, styles.problem]}>
          {t('nets.net.notSent')}
        </Text>
      )}
      <SendStatus message={progress.message} label={door.send} thread={progress.messages} />
    </View>
  );
}

function wayNote({ route, lacksRadio }: CheckInForm): MessageKey | null {
  // No note when the net takes check-ins by either way.
  if (route === null) return null;
  if (route === 'internet') return 'nets.net.internetOnly';
  // A missing radio turns the note into the reason why the button is blocked, and the card then
  // draws it in the failure colour.
  return lacksRadio ? 'nets.net.radioOnly.none' : 'nets.net.radioOnly';
}

const useStyles = makeStyles(({ colors, stateColors }) => ({
  problem: { color: stateColors.failed },
  send: { borderColor: colors.brand500, backgroundColor: colors.brand500 },
  sendText: { color: colors.onBrand },
  blocked: { opacity: 0.45 },
}));
