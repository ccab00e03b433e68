/*
 * Deletes the account in two steps: a first button opens the warning, and a second one sends the
 * request. The shared `desk` runs the call, holds the note shown at the top and knows whether the
 * user must first prove who they are. Whether the form is open and the typed code are kept here.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackAccountDeleted } from '../../../foundation/reports/analytics';
import { makeStyles, useTheme } from '../../../ui';
import { errorNote, okNote } from './account-note';
import { AccountButton, CodeField } from './account-pieces';
import { DeskGroup, type DeskProps } from './desk-group';
import { Reauth } from './reauth';

export function DeleteGroup({ desk }: DeskProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { account, busy, run, page, note, reauthFor, askWho } = desk;
  const [deleting, setDeleting] = useState(false);
  const [code, setCode] = useState('');
  // While true, the confirmation form is shown and the delete button is locked. `confirmed` gets
  // no follow-up action here, unlike for the password, so deletion waits for another press.
  const asksWho = reauthFor === 'delete';

  function start() {
    setDeleting(true);
    note('delete', null);
  }

  // The demand for confirmation lives on the desk, not in this component, so it has to be
  // withdrawn too; otherwise it would still stand when the form is opened again.
  function cancel() {
    setDeleting(false);
    setCode('');
    askWho(null);
  }

  async function deleteAccount() {
    // Trimming serves this check only: a code of mere spaces counts as empty and nothing is sent,
    // while other codes go out as typed.
    if (account.twoFactor && code.trim() === '') return note('delete', errorNote(t('account.problem.codeEmpty')));
    const answer = await run('delete', () => page.client.deleteAccount(account.twoFactor ? code : undefined));
    if (answer?.status === 'deleted') {
      trackAccountDeleted();
      // This group disappears with the signed-in phase, so the note travels with `go` to the
      // page's own banner.
      page.go({ kind: 'signed-out' }, okNote(t('account.deleted')));
    } else if (answer?.status === 'staff') {
      note('delete', errorNote(t('account.delete.staff')));
    } else {
      // Takes every other ending, including no answer at all from `run`.
      desk.refused('delete', answer);
    }
  }

  return (
    <DeskGroup desk={desk} title={t('account.section.delete')} detail={t('account.delete.detail')} notes={['delete']}>
      {deleting ? (
        <>
          <Text style={styles.warning}>{t('account.delete.confirm')}</Text>
          {account.twoFactor && (
            <>
              <Text style={type.caption}>{t('account.twoStep.codeFor.detail')}</Text>
              <CodeField label={t('account.totp.code')} value={code} onChangeText={setCode} />
            </>
          )}
          {asksWho && <Reauth desk={desk} onConfirmed={() => desk.confirmed()} />}
          <AccountButton
            tone="danger"
            label={t('account.delete.confirmButton')}
            busy={busy === 'delete'}
            disabled={busy !== null || asksWho}
            onPress={() => void deleteAccount()}
          />
          <AccountButton label={t('common.cancel')} disabled={busy !== null} onPress={cancel} />
        </>
      ) : (
        <AccountButton tone="danger" label={t('account.delete.start')} disabled={busy !== null} onPress={start} />
      )}
    </DeskGroup>
  );
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  warning: { ...type.bodyStrong, color: stateColors.failed },
}));
