/*
 * Takes the authenticator code and sends it with the challenge from the first step of signing in.
 * The result either moves the page to another phase or leaves a note here so that the user can try
 * again. An expired challenge goes back to the start.
 */
import { useState } from 'react';
import { useT } from '../../../foundation/locale/i18n-provider';
import { GroupBody, SettingsGroup, useOneAction } from '../../../ui';
import type { AccountClient } from '../account/account-client';
import { type AccountNote, errorNote } from '../account/account-note';
import { AccountButton, CodeField } from '../account/account-pieces';
import type { AccountPhase, TotpPhase } from '../account/account-rules';
import { signInOutcome } from './sign-in-outcome';

interface TotpStepProps {
  readonly client: AccountClient;
  /**
   * Besides the challenge, this carries `method` and `created` from the first step, so the
   * finished sign-in is still counted under the way it began.
   */
  readonly step: Omit<TotpPhase, 'kind'>;
  readonly onPhase: (phase: AccountPhase, note: AccountNote | null) => void;
  readonly onNote: (note: AccountNote | null) => void;
  readonly onCancel: () => void;
}

/** The second step of signing in: a code from the authenticator app. */
export function TotpStep({ client, step, onPhase, onNote, onCancel }: TotpStepProps) {
  const t = useT();
  const [code, setCode] = useState('');
  const { busy, run } = useOneAction<'verify'>();
  const isBusy = busy !== null;

  const confirm = () =>
    run('verify', async () => {
      // An empty code is stopped here, so it never uses up a request on the challenge.
      if (code.trim() === '') return onNote(errorNote(t('account.problem.codeEmpty')));
      const answer = await client.signInTotp(step.challenge, code);
      const { phase, note } = signInOutcome(answer, 'totp', step);
      // 'expired' must be tested before `phase`: `signInOutcome` gives it a note but no phase,
      // which would leave the user here with a challenge that no longer works.
      if (answer.status === 'expired') onPhase({ kind: 'signed-out' }, note);
      else if (phase) onPhase(phase, note);
      else onNote(note);
    });

  return (
    <SettingsGroup title={t('account.totp.title')} detail={t('account.totp.detail')}>
      <GroupBody>
        <CodeField label={t('account.totp.code')} value={code} onChangeText={setCode} onSubmitEditing={confirm} />
        <AccountButton tone="primary" label={t('account.verify')} busy={isBusy} disabled={isBusy} onPress={confirm} />
        <AccountButton label={t('common.cancel')} disabled={isBusy} onPress={onCancel} />
      </GroupBody>
    </SettingsGroup>
  );
}
