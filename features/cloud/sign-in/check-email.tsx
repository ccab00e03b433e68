/*
 * Lets the user finish signing in with the code from the e-mail, have the e-mail sent again, or go
 * back to enter another address. Verifying and resending share one busy state, and the answer to a
 * code goes through `signInOutcome`, which decides between a next phase and a note on this screen.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { GroupBody, SettingsGroup, useOneAction, useTheme } from '../../../ui';
import { errorNote, okNote } from '../account/account-note';
import { AccountButton, actionState, CodeField } from '../account/account-pieces';
import type { AccountPhase } from '../account/account-rules';
import { currentLinkTarget } from '../account/use-account-client';
import { signInOutcome } from './sign-in-outcome';
import type { SignInStepProps } from './signed-out';

interface CheckEmailProps extends SignInStepProps {
  readonly step: Extract<AccountPhase, { kind: 'check-email' }>;
}

/** An e-mail with a link and a code is under way; the code can be typed here. */
export function CheckEmail({ client, step: { email, flow }, go, onNote }: CheckEmailProps) {
  const { type } = useTheme();
  const t = useT();
  const [code, setCode] = useState('');
  const { busy, run } = useOneAction<'verify' | 'resend'>();

  // Used by both the button and the keyboard's submit key, so both go through the same guard and
  // the same empty check.
  const verify = () =>
    run('verify', async () => {
      // Returning here ends the action before any request, and the step stays open with the note.
      if (code.trim() === '') return onNote(errorNote(t('account.problem.codeEmpty')));
      const answer = await client.verifyCode(email, code);
      // Only the 'signup' flow counts as creating an account; 'link' counts as signing in by link.
      // No `email` is passed, so an 'unverified' answer gives a note and doesn't open this step
      // again.
      const { phase, note } = signInOutcome(answer, 'code', { method: 'link', created: flow === 'signup' });
      if (phase) go(phase, note);
      else onNote(note);
    });

  const resend = () =>
    run('resend', async () => {
      // Either result only sets a note, so the step and the code typed so far stay as they are.
      const answer = await client.sendLink(email, currentLinkTarget());
      onNote(answer.status === 'error' ? errorNote(answer.message) : okNote(t('account.resent')));
    });

  return (
    <SettingsGroup title={t('account.check.title')} detail={t('account.check.detail', { email })}>
      <GroupBody>
        {flow === 'signup' && <Text style={type.caption}>{t('account.check.signupNote')}</Text>}
        <CodeField
          label={t('account.code')}
          inputMode="numeric"
          value={code}
          onChangeText={setCode}
          onSubmitEditing={verify}
        />
        <AccountButton tone="primary" label={t('account.verify')} {...actionState(busy, 'verify')} onPress={verify} />
        <AccountButton label={t('account.resend')} {...actionState(busy, 'resend')} onPress={resend} />
        <AccountButton
          label={t('account.otherAddress')}
          disabled={busy !== null}
          onPress={() => go({ kind: 'signed-out' })}
        />
      </GroupBody>
    </SettingsGroup>
  );
}
