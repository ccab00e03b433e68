/*
 * Puts the QRX screen together: it narrows the conversation to the station's own callsign, derives
 * the mailbox state from it and hands that, with one set of commands, to the sections.
 * Registration decides which sections appear, and it is read from the conversation alone. Because
 * the sections share the commands object, an armed or running command is known to them all, and a
 * problem is shown once, below them.
 */
import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { baseCallsign } from '../../../messaging/thread-routes';
import { Group, ProblemText, SectionHeading, useShared, useTheme } from '../../../ui';
import { ServiceLinks } from '../service-intro';
import { type BotProps, BotScreen } from './bot-screen';
import { QrxAction } from './qrx-action';
import { deriveQrxState, type QrxState } from './qrx-mailbox';
import { QRX_DOCS, QrxMailboxSection, type QrxSectionProps } from './qrx-mailbox-section';
import { QrxReaderSection } from './qrx-reader-section';
import { QrxStationRow } from './qrx-station-row';
import { useQrxCommands } from './use-qrx-commands';

const CAUGHT_SHOWN = 4;

/** The station's mailbox at the QRX service, which keeps what it misses while it is off the air. */
export function QrxScreen() {
  // Mailbox is passed as a component from module level, so its identity is stable; one made inline
  // would be new at every render and lose its state.
  const t = useT();
  return (
    <BotScreen
      service="qrx"
      title={t('qrx.title')}
      subtitle={t('qrx.subtitle')}
      missing={t('qrx.manifestMissing')}
      notesInTip
      content={Mailbox}
    />
  );
}

function Mailbox({ manifest, messages: talk }: BotProps) {
  const shared = useShared();
  const t = useT();
  // A mailbox is for all SSIDs of a callsign, and another callsign has its own.
  const station = useEngineValue(({ config }) => baseCallsign(config.callsign));
  // Memoized for the sake of what follows: a new array at every render would have the state
  // derived again each time.
  const messages = useMemo(() => talk.filter(({ own }) => baseCallsign(own) === station), [talk, station]);
  const state = useMemo(() => deriveQrxState(messages), [messages]);
  // Gets the same narrowed messages as the state, so that neither counts what belongs to another
  // callsign.
  const commands = useQrxCommands({ manifest, messages });
  // Unknown counts as not registered, so a station that has never heard from QRX is offered the
  // sign-up. Any answer that only a mailbox gives switches the screen over, without a new REG.
  const isRegistered = state.registration === 'registered';
  return (
    <>
      {isRegistered ? (
        <>
          <QrxMailboxSection state={state} commands={commands} />
          <QrxReaderSection state={state} commands={commands} />
        </>
      ) : (
        <SignUp state={state} commands={commands} />
      )}
      <CaughtMail caught={state.caught} />
      {commands.problem !== null && (
        <View style={shared.block}>
          <ProblemText text={commands.problem} />
        </View>
      )}
      <ServiceLinks manifest={manifest} />
      {isRegistered && (
        <View style={[shared.block, styles.unregister]}>
          <QrxAction
            commands={commands}
            command="unreg"
            label={t('qrx.unregister.button')}
            armedLabel={t('qrx.unregister.armed')}
          />
        </View>
      )}
    </>
  );
}

/**
 * The line is null before QRX has said anything. After "Unregistered N0CALL. Data deleted." it is
 * that sentence, shown as it came.
 */
function SignUp({ state, commands }: QrxSectionProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <>
      <SectionHeading
        label={t('qrx.signUp.heading')}
        info={{ text: t('qrx.signUp.info'), placement: 'qrx-sign-up', docs: QRX_DOCS }}
      />
      <View style={shared.block}>
        {state.registrationLine !== null && <Text style={type.packet}>{state.registrationLine}</Text>}
        <QrxAction commands={commands} command="reg" label={t('qrx.signUp.registerButton')} main />
      </View>
    </>
  );
}

/**
 * Shown with or without a mailbox of one's own, as these notes are about messages to others. They
 * are newest first, so the first four are the latest, whereas the reads in the reader section are
 * taken from the end.
 */
function CaughtMail({ caught }: Pick<QrxState, 'caught'>) {
  const t = useT();
  // Comes after the hook, which has to run at every render, and before the heading, which would
  // otherwise stand over nothing.
  if (caught.length === 0) return null;
  return (
    <>
      <SectionHeading
        label={t('qrx.caught.heading')}
        info={{ text: t('qrx.caught.info'), placement: 'qrx-caught', docs: QRX_DOCS }}
      />
      <Group style={styles.rows} inset={16}>
        {caught.slice(0, CAUGHT_SHOWN).map(({ id, callsign, line, at }) => (
          <QrxStationRow key={id} callsign={callsign} text={line} lines={1} at={at} />
        ))}
      </Group>
    </>
  );
}

/**
 * Needs nothing from the theme, so it is a plain object. The rows reach the edges of their group
 * because each pads itself.
 */
const styles = {
  rows: { marginHorizontal: 14, marginBottom: 6, paddingHorizontal: 0 },
  unregister: { marginTop: 12 },
} as const;
