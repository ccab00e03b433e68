/*
 * Shows the message that QRX is at, the buttons that step through the mailbox, and the messages
 * read before. The list of reads and the current one come from the derived state, so a press
 * changes nothing here until the answer is heard. The buttons that act on a single message sit in
 * its card and are locked while QRX is between messages; those for the mailbox as a whole stay
 * below it.
 */
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  Callsign,
  Group,
  makeStyles,
  radius,
  SectionHeading,
  useClock,
  useNow,
  useShared,
  useTheme,
} from '../../../ui';
import { ServiceMark } from '../service-mark';
import { QrxButton, QrxStatus } from './qrx-action';
import type { QrxRead } from './qrx-mailbox';
import { QRX_DOCS, type QrxSectionProps } from './qrx-mailbox-section';
import { QrxStationRow } from './qrx-station-row';
import type { QrxCommand, QrxCommands } from './use-qrx-commands';

const EARLIER_SHOWN = 5;
/**
 * Has relay and delete too, although their buttons are in the card: the answer to either takes the
 * card away, and the status has to outlive it.
 */
const STATUS_ORDER: readonly QrxCommand[] = ['read', 'next', 'relay', 'delete', 'clear'];

/** Reads the mailbox one message at a time and leaves everything in it. */
export function QrxReaderSection({ state, commands }: QrxSectionProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const { reads, currentRead, isMoving, readBlocked } = state;
  // Reads are oldest first, so the slice from the end keeps the latest. With eight reads and the
  // eighth current, the third to the seventh remain. With no current read the id is compared with
  // undefined and nothing is left out. The result is a new array, which is why it can be reversed
  // in place further down without touching the state.
  const earlier = reads.filter(({ id }) => id !== currentRead?.id).slice(-EARLIER_SHOWN);
  return (
    <>
      <SectionHeading
        label={t('qrx.readHere.heading')}
        info={{ text: t('qrx.readHere.info'), placement: 'qrx-read', docs: QRX_DOCS }}
      />
      <View style={shared.block}>
        {readBlocked && <Text style={styles.warning}>{t('qrx.readBlocked')}</Text>}
        {currentRead && <ReadCard read={currentRead} isMoving={isMoving} commands={commands} />}
        <View>
          <View style={styles.buttons}>
            <QrxButton commands={commands} command="read" label={t('qrx.read.readButton')} style={styles.button} />
            <QrxButton commands={commands} command="next" label={t('qrx.read.skipButton')} style={styles.button} />
            <QrxButton
              commands={commands}
              command="clear"
              label={t('qrx.read.clearButton')}
              armedLabel={t('qrx.read.clearArmed')}
              style={styles.button}
            />
          </View>
          {STATUS_ORDER.map((command) => (
            <QrxStatus key={command} commands={commands} command={command} />
          ))}
        </View>
      </View>
      {earlier.length > 0 && (
        <>
          <SectionHeading label={t('qrx.readEarlier.heading')} />
          <Group style={styles.earlier} inset={16}>
            {earlier.reverse().map(({ id, sender, body, receivedAt }) => (
              <QrxStationRow
                key={id}
                callsign={sender}
                text={body ?? t('qrx.readEarlier.noBody')}
                lines={2}
                at={receivedAt}
              />
            ))}
          </Group>
        </>
      )}
    </>
  );
}

interface ReadCardProps {
  readonly read: QrxRead;
  /**
   * True from the moment a command such as N is sent until QRX names a message again. Until then
   * the card may still show 1/4 while the service is already at 2/4.
   */
  readonly isMoving: boolean;
  readonly commands: QrxCommands;
}

/**
 * The card goes by what the header said and can appear before its body, which comes in a message
 * of its own; until then body is null and a placeholder stands there.
 */
function ReadCard({ read, isMoving, commands }: ReadCardProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { dayClock } = useClock();
  const now = useNow(true);
  // Two different times: sentAt was read from the header as UTC, while receivedAt is when the
  // header reached this station.
  const { sender, recipient, position, total, sentAt, body, receivedAt } = read;
  // Shared by both buttons, because relay and delete carry no message number from here: they hit
  // whatever QRX is at, so they are locked while that is uncertain.
  const button = { commands, disabled: isMoving, style: styles.button };
  return (
    <View style={styles.read}>
      <View style={styles.top}>
        <Callsign value={sender} />
        <ServiceMark label={`${position}/${total}`} />
        <Text style={[type.caption, styles.sentAt]}>{t('qrx.readCard.sentAt', { time: dayClock(sentAt) })}</Text>
      </View>
      {body === null ? (
        <Text style={type.secondary}>{t('qrx.readCard.bodyPending')}</Text>
      ) : (
        <Text selectable style={type.message}>
          {body}
        </Text>
      )}
      <Text style={type.caption}>
        {t('qrx.readCard.footer', { recipient, age: relativeAgePhrase(receivedAt, now) })}
      </Text>
      <View style={styles.buttons}>
        <QrxButton {...button} command="relay" label={t('qrx.read.moveButton')} />
        <QrxButton {...button} command="delete" label={t('qrx.read.deleteButton')} />
      </View>
    </View>
  );
}

/**
 * The buttons wrap on narrow screens and grow to fill their line. The group of earlier messages
 * has no side padding, since each row brings its own 16.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  warning: { ...type.secondary, color: stateColors.failed },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  button: { flexGrow: 1, paddingHorizontal: 8 },
  read: { gap: 6, padding: 12, borderRadius: radius.control, backgroundColor: colors.surface },
  top: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  sentAt: { flex: 1, textAlign: 'right' },
  earlier: { marginHorizontal: 14, marginBottom: 6, paddingHorizontal: 0 },
}));
