/*
 * Confirms who the user is, inside the group whose change is waiting. Reauth picks the password or
 * the e-mail way by `desk.account.hasPassword` and gives either one the same props: a note setter,
 * a busy flag and `step`, which runs its work as one action. The chosen way asks the client; a
 * good answer leads to `onConfirmed`, the others to a note or to a request for a further code.
 * Cancel calls `desk.askWho(null)`, which drops the waiting change.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, radius, useOneAction, useTheme } from '../../../ui';
import { type AccountNote, errorNote } from './account-note';
import { AccountButton, AccountField, AccountNoteBanner, CodeField } from './account-pieces';
import { signInProblem } from './account-rules';
import type { DeskProps } from './desk-group';
import { currentLinkTarget } from './use-account-client';

interface ReauthProps extends DeskProps {
  /**
   * Returned from within the running step, so the work handed to `run` doesn't end before this has
   * settled.
   */
  readonly onConfirmed: () => Promise<void>;
}

interface WayProps extends ReauthProps {
  /** One step at a time. */
  readonly step: (work: () => Promise<void>) => Promise<void>;
  readonly busy: boolean;
  readonly setNote: (note: AccountNote | null) => void;
}

/** Asks the user to confirm who they are, by their password or, without one, by a code sent to their address. */
export function Reauth({ desk, onConfirmed }: ReauthProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Held here and not in `desk.notes`, so a failed confirmation is told inside the panel and goes
  // when the panel does.
  const [note, setNote] = useState<AccountNote | null>(null);
  // Separate from the desk's own action: `desk.busy` doesn't change while a confirmation runs.
  const { busy, run } = useOneAction<'confirm'>();
  const isBusy = busy !== null;
  // Sending a code and confirming one both run under the name 'confirm', so a single flag covers
  // either way and the cancel button.
  const way = { desk, onConfirmed, busy: isBusy, setNote, step: (work: () => Promise<void>) => run('confirm', work) };
  return (
    <View style={styles.panel}>
      <Text style={type.bodyStrong}>{t('account.reauth.title')}</Text>
      <AccountNoteBanner note={note} onClose={() => setNote(null)} />
      {desk.account.hasPassword ? <ByPassword {...way} /> : <ByEmail {...way} />}
      <AccountButton label={t('common.cancel')} disabled={isBusy} onPress={() => desk.askWho(null)} />
    </View>
  );
}

function ByPassword({ desk, onConfirmed, step, busy, setNote }: WayProps) {
  const { type } = useTheme();
  const t = useT();
  const [password, setPassword] = useState('');
  const [code, setCode] = useState('');
  // Read from the account once, on mount. The back-end can still ask for a code later by
  // 'totp-required', if the account loaded here doesn't know of the two-step verification yet.
  const [wantsCode, setWantsCode] = useState(desk.account.twoFactor);

  const confirm = () =>
    step(async () => {
      // Tested without trimming, unlike the e-mail code: a password made of spaces is sent as
      // typed.
      if (password === '') return setNote(errorNote(t('account.problem.passwordEmpty')));
      // The code goes along once its field is on show; before that it is `undefined` and not an
      // empty string.
      const answer = await desk.page.client.reauth(password, wantsCode ? code : undefined);
      switch (answer.status) {
        case 'ok':
          // In the two-step group this ends in `desk.confirmed`, which clears `reauthFor`. The
          // panel then unmounts, and the typed password goes with its state.
          return onConfirmed();
        case 'totp-required':
          // Brings up the code field and keeps the password, so the next press sends both.
          setWantsCode(true);
          return setNote(errorNote(t('account.totp.detail')));
        case 'invalid':
          return setNote(errorNote(t('account.reauth.invalid')));
        case 'locked':
          return setNote(errorNote(signInProblem(answer.status, 'password')));
        case 'error':
          return setNote(errorNote(answer.message));
      }
    });

  return (
    <>
      <Text style={type.caption}>
        {t(wantsCode ? 'account.reauth.detail.passwordCode' : 'account.reauth.detail.password')}
      </Text>
      <AccountField
        label={t('account.password')}
        secureTextEntry
        value={password}
        onChangeText={setPassword}
        onSubmitEditing={confirm}
      />
      {wantsCode && (
        <CodeField label={t('account.totp.code')} value={code} onChangeText={setCode} onSubmitEditing={confirm} />
      )}
      <AccountButton tone="primary" label={t('account.reauth.confirm')} busy={busy} disabled={busy} onPress={confirm} />
    </>
  );
}

function ByEmail({ desk, onConfirmed, step, busy, setNote }: WayProps) {
  const { type } = useTheme();
  const t = useT();
  const { client } = desk.page;
  const { email } = desk.account;
  const [codeSent, setCodeSent] = useState(false);
  const [code, setCode] = useState('');
  /** Of an account with two-step verification, once the code from the e-mail was right. */
  const [challenge, setChallenge] = useState<string | null>(null);

  const sendCode = () =>
    step(async () => {
      const answer = await client.sendLink(email, currentLinkTarget());
      // `codeSent` stays false after an error, so the send button remains for another try.
      if (answer.status === 'error') return setNote(errorNote(answer.message));
      setCodeSent(true);
      setNote(null);
    });

  const confirm = () =>
    step(async () => {
      if (code.trim() === '') return setNote(errorNote(t('account.problem.codeEmpty')));
      // One button serves two steps. With two-step verification, the e-mailed code goes to
      // `verifyCode`, which answers 'totp-required' with a challenge; the next press sends that
      // challenge and the second code to `signInTotp`. Without it, the first call already answers
      // 'signed-in'.
      const answer = await (challenge === null ? client.verifyCode(email, code) : client.signInTotp(challenge, code));
      switch (answer.status) {
        case 'signed-in':
          // Nothing of the answer is handed on: `desk.confirmed` loads the page anew to learn the
          // state.
          return onConfirmed();
        case 'totp-required':
          setChallenge(answer.challenge);
          // Both steps share this field, so the e-mailed code would otherwise be left standing as
          // the second one.
          setCode('');
          return setNote(null);
        case 'error':
          return setNote(errorNote(answer.message));
        default:
          // `challenge` is still the value this request was made with, so the note speaks of the
          // code that was really sent.
          return setNote(errorNote(signInProblem(answer.status, challenge === null ? 'code' : 'totp')));
      }
    });

  if (!codeSent) {
    return (
      <>
        <Text style={type.caption}>{t('account.reauth.detail.email', { email })}</Text>
        <AccountButton
          tone="primary"
          label={t('account.reauth.sendCode')}
          busy={busy}
          disabled={busy}
          onPress={sendCode}
        />
      </>
    );
  }
  return (
    <>
      <Text style={type.caption}>
        {challenge === null ? t('account.check.detail', { email }) : t('account.totp.detail')}
      </Text>
      <CodeField
        label={t(challenge === null ? 'account.code' : 'account.totp.code')}
        value={code}
        onChangeText={setCode}
        onSubmitEditing={confirm}
      />
      <AccountButton tone="primary" label={t('account.reauth.confirm')} busy={busy} disabled={busy} onPress={confirm} />
    </>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  panel: { gap: 8, padding: 12, borderRadius: radius.control, borderWidth: 1, borderColor: colors.border },
}));
