/*
 * Shows an open login check and lets the user answer it. LoginCheck works out from the login, the
 * messages and the clock whose turn it is: while the station is expected to answer with the saved
 * password, only a notice stands here, otherwise AnswerForm does. The form turns what was typed
 * into a response through loginResponse and sends it as the command 'answer'. The password to
 * remember is handed to the service before that, since whether it gets kept depends on how the
 * login ends.
 */
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { detached } from '../../../foundation/detached';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { bringIntoSight } from '../../../native/into-sight';
import { makeStyles, TapSwitch, useTheme } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { CommandButton } from '../../services/command-button';
import { MarkedPart } from '../marked-card';
import { SmallButton } from '../small-button';
import type { DeskProps } from '../use-winlink-desk';
import { isRunning } from '../winlink-job';
import type { LoginChallenge } from '../winlink-state';
import { awaitingAnswer } from './awaiting-answer';
import { type LoginAnswer, loginResponse } from './login-answer';
import { PasswordInput } from './password-input';

/**
 * Has to stay longer than CALLER_FIRST_MS in the login keeper, which may hold an answer back for
 * 20 seconds. At 25 seconds the screen still leaves the check to the station; at 30 the form
 * appears.
 */
const STATION_ANSWERS_WITHIN_MS = 30_000;

interface LoginCheckProps extends DeskProps {
  readonly login: LoginChallenge;
}

/** Winlink asks for three characters of the password, and takes nothing else until it has them. */
export function LoginCheck({ desk, login }: LoginCheckProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { messages, now, run } = desk;
  const { positions, challenge, at, attemptsRemaining, answeredAt, blocked } = login;
  // A challenge of 372 comes as the positions [3, 7, 2]. The defaults keep the sentence below from
  // showing undefined if there should be fewer than three.
  const [first = '', second = '', third = ''] = positions.map(String);
  // The login knows its answer only by the time it was sent. A refusal sets answeredAt back to
  // null, so the refused answer is no longer found here.
  const answer = messages.find(({ direction, createdAt }) => direction === 'out' && createdAt === answeredAt) ?? null;
  const isAwaited = awaitingAnswer(answer, messages, now);
  // The station tries once, and soon. If it doesn't, or nothing comes of it, it is the user's turn.
  const isStationsTurn = answer === null ? now - at < STATION_ANSWERS_WITHIN_MS : isAwaited;
  // A count of remaining attempts means that an answer to this check was refused. From then on the
  // form is shown, even if a password is saved.
  const stationAnswers = run.password === 'saved' && attemptsRemaining === null && isStationsTurn;
  // A mail of several steps begins anew by itself. Sent again by hand, it would go out twice.
  const isLeftToUser = blocked !== null && !isRunning(run.job);
  return (
    <MarkedPart>
      <View>
        {/* Whoever reads on below isn't led away from there for what the station does by itself. */}
        <Text ref={stationAnswers ? null : bringIntoSight} style={type.bodyStrong}>
          {t('winlink.login.challenged.title')}
        </Text>
        <Text style={type.body}>
          {t('winlink.login.challenged.detail', {
            positions: t('winlink.login.positions', { first, second, third }),
          })}
        </Text>
        <Text selectable style={type.packet}>
          Login [{challenge}]:
        </Text>
      </View>
      {stationAnswers ? (
        <Text style={type.secondary}>{t('winlink.login.autoAnswering')}</Text>
      ) : (
        <AnswerForm desk={desk} positions={positions} disabled={isAwaited} />
      )}
      <SendStatus message={answer} label={t('winlink.login.answerLabel')} />
      {attemptsRemaining !== null && (
        <Text style={styles.problem}>
          {attemptsRemaining === 0
            ? t('winlink.login.noAttempts')
            : t('winlink.login.attempts', { count: attemptsRemaining })}
        </Text>
      )}
      <Text style={type.caption}>
        {isLeftToUser ? t('winlink.login.blocked', { command: blocked.text }) : t('winlink.login.waitFirst')}
      </Text>
    </MarkedPart>
  );
}

interface AnswerFormProps extends DeskProps {
  readonly positions: readonly number[];
  /**
   * True while an answer is under way, so that a second one isn't sent on top of it.
   */
  readonly disabled: boolean;
}

function AnswerForm({ desk, positions, disabled }: AnswerFormProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { commands, service, run, address } = desk;
  // Either the whole password or just the characters asked for; loginResponse tells which in its
  // field from.
  const [typed, setTyped] = useState('');
  const [remembers, setRemembers] = useState(true);
  // Drawn lots make part of it: what is shown is what is sent.
  const answer = useMemo(() => (typed === '' ? null : loginResponse(typed, positions)), [typed, positions]);
  // Narrows the answer to one that can be sent. Null stands both for an empty field and for input
  // that loginResponse turned down.
  const ready = answer?.ok ? answer : null;
  // Any command that is being sent blocks the button, not just an answer.
  const isBlocked = !ready || disabled || commands.sending !== null;
  const hint = answer && hintFor(answer, t);

  function onLogin() {
    // The keyboard's own key calls this too, and doesn't pass through the disabled state of the
    // button.
    if (!ready || isBlocked) return;
    // Three typed characters are no password to keep. Null is still passed on then, because it
    // also drops a password remembered from an earlier try.
    const whole = remembers && ready.from === 'password' ? typed : null;
    detached('winlink.rememberOnHello', service.rememberOnHello(whole));
    // The field is emptied only once the answer is sent, so after a failure nothing needs to be
    // typed again.
    commands.send('answer', { response: ready.response }, { onSent: () => setTyped('') });
  }

  return (
    <>
      {run.password === 'refused' && (
        <View style={styles.refused}>
          <Text style={[styles.problem, styles.fills]}>{t('winlink.login.savedRefused')}</Text>
          <SmallButton
            label={t('winlink.login.forget')}
            onPress={() => detached('winlink.forgetPassword', service.forgetPassword())}
          />
        </View>
      )}
      <PasswordInput
        value={typed}
        placeholder={t('winlink.login.password')}
        returnKeyType="go"
        onChangeText={setTyped}
        onSubmitEditing={onLogin}
      />
      {hint && <Text style={answer?.ok || answer?.reason === 'short' ? type.caption : styles.problem}>{hint}</Text>}
      {ready?.from !== 'characters' && (
        <View style={styles.remember}>
          <Text style={[type.body, styles.fills]}>{t('winlink.login.remember')}</Text>
          <TapSwitch label={t('winlink.login.remember')} value={remembers} onChange={setRemembers} />
        </View>
      )}
      <CommandButton
        tone="main"
        label={t('winlink.login.button')}
        sending={commands.sending === 'answer'}
        disabled={isBlocked}
        onPress={onLogin}
      />
      {ready && <CommandPreview addressee={address} text={commands.textOf('answer', { response: ready.response })} />}
    </>
  );
}

/**
 * The reason of a failed answer is part of the text's key, so a new reason in LoginAnswer needs a
 * text of the same name under winlink.login.
 */
function hintFor(answer: LoginAnswer, t: Translate): string | null {
  if (!answer.ok) return t(`winlink.login.${answer.reason}`, { position: answer.position });
  return answer.from === 'characters' ? t('winlink.login.asCharacters') : null;
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  problem: { ...type.secondary, color: stateColors.failed },
  refused: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  remember: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  fills: { flex: 1, minWidth: 0 },
}));
