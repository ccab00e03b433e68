/*
 * Collects an e-mail address and a password and offers three ways on: sign in, create an account,
 * or get a link by e-mail. Each action checks its input locally, calls the client, and then either
 * moves the page on with `go` or leaves a note. All three share one busy state. Creating an
 * account and sending a link both lead to the check-email step, and `flow` tells that step which
 * of them it was.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { GroupBody, makeStyles, SettingsGroup, useOneAction, useTheme } from '../../../ui';
import type { AccountClient } from '../account/account-client';
import { type AccountNote, errorNote } from '../account/account-note';
import { AccountButton, AccountField, actionState } from '../account/account-pieces';
import { emailProblem, passwordProblem } from '../account/account-rules';
import { currentLinkTarget } from '../account/use-account-client';
import type { AccountPage } from '../account/use-account-page';
import { signInOutcome } from './sign-in-outcome';

/** For the steps of signing in: the page's way on, and its banner. */
export interface SignInStepProps {
  readonly client: AccountClient;
  readonly go: AccountPage['go'];
  /**
   * Null is allowed because an outcome can come without a note.
   */
  readonly onNote: (note: AccountNote | null) => void;
}

/** The form for signing in, which makes new accounts as well. */
export function SignedOut({ client, go, onNote }: SignInStepProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const { busy, run } = useOneAction<'signin' | 'create' | 'link'>();

  // Shows the problem, if there is one, and reports whether to stop. Callers must return on
  // `true`, as nothing else holds the request back.
  function refused(problem: string | null): boolean {
    if (problem !== null) onNote(errorNote(problem));
    return problem !== null;
  }

  const signIn = () =>
    run('signin', async () => {
      // `??` reaches the password only when the address has no problem, so a bad address with an
      // empty password reports just the address. Signing in asks only that the password isn't
      // empty; the `passwordProblem` rules apply to new accounts.
      if (refused(emailProblem(email) ?? (password === '' ? t('account.problem.passwordEmpty') : null))) return;
      const answer = await client.signIn(email, password);
      // Passing `email` is what lets an 'unverified' answer lead to the check-email step instead
      // of only a note. `as const` keeps 'password' a literal type, as the context requires.
      const context = { method: 'password', created: false, email: email.trim() } as const;
      const { phase, note } = signInOutcome(answer, 'password', context);
      // A phase takes its note along to the next screen; without a phase the form stays, with what
      // was typed still in it.
      if (phase) go(phase, note);
      else onNote(note);
    });

  const create = () =>
    run('create', async () => {
      if (refused(emailProblem(email) ?? passwordProblem(password))) return;
      const answer = await client.signUp(email, password, currentLinkTarget());
      // A successful sign-up doesn't sign the user in yet: the check-email step has to complete
      // it. The flow 'signup' makes that step count the result as a new account.
      if (answer.status === 'error') onNote(errorNote(answer.message));
      else go({ kind: 'check-email', email: email.trim(), flow: 'signup' });
    });

  const sendLink = () =>
    run('link', async () => {
      // The password is left unchecked, since a link needs only the address.
      if (refused(emailProblem(email))) return;
      const answer = await client.sendLink(email, currentLinkTarget());
      // Leads to the same step as `create`, but the flow 'link' makes a verified code count as an
      // ordinary sign-in.
      if (answer.status === 'error') onNote(errorNote(answer.message));
      else go({ kind: 'check-email', email: email.trim(), flow: 'link' });
    });

  return (
    <>
      <SettingsGroup title={t('account.section.signIn')}>
        <GroupBody>
          <AccountField
            label={t('account.email')}
            placeholder="operator@example.org"
            inputMode="email"
            autoComplete="email"
            value={email}
            onChangeText={setEmail}
          />
          <AccountField
            label={t('account.password')}
            secureTextEntry
            value={password}
            onChangeText={setPassword}
            onSubmitEditing={signIn}
          />
          <Text style={type.caption}>{t('account.password.hint')}</Text>
          <AccountButton tone="primary" label={t('account.signIn')} {...actionState(busy, 'signin')} onPress={signIn} />
          <AccountButton label={t('account.create')} {...actionState(busy, 'create')} onPress={create} />
          <AccountButton label={t('account.sendLink')} {...actionState(busy, 'link')} onPress={sendLink} />
        </GroupBody>
      </SettingsGroup>
      <Text style={styles.intro}>{t('account.intro')}</Text>
    </>
  );
}

const useStyles = makeStyles(({ type }) => ({
  intro: { ...type.caption, marginHorizontal: 20, marginTop: 2 },
}));
