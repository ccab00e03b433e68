/*
 * Lays out the page of a signed-in account and signs it out. One desk is made here and handed to
 * the password, two-step, sign-out and delete groups, while the devices card works on the page
 * directly and the sync card takes nothing. Signing out runs through the desk, and on success the
 * page itself is moved to its signed-out phase.
 */
import { Text } from 'react-native';
import type { Account } from '../../../engine/features/cloud';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackAccountSignedOut } from '../../../foundation/reports/analytics';
import { GroupBody, SettingsGroup, useTheme } from '../../../ui';
import { errorNote, okNote } from './account-note';
import { AccountButton, actionState } from './account-pieces';
import { DeleteGroup } from './delete-group';
import { DeskGroup, type DeskProps } from './desk-group';
import { DevicesCard } from './devices-card';
import { PasswordGroup } from './password-group';
import { SettingsSyncCard } from './settings-sync-card';
import { TwoStepGroup } from './two-step-group';
import { useAccountDesk } from './use-account-desk';
import type { AccountPage } from './use-account-page';

interface SignedInProps {
  readonly page: AccountPage;
  readonly account: Account;
  readonly recentAuth: boolean;
}

/** The account of this device, and everything about it that can be changed. */
export function SignedIn({ page, account, recentAuth }: SignedInProps) {
  const { type } = useTheme();
  const t = useT();
  // Must be the one desk for these groups: with a desk each, they would have separate `busy` and
  // `reauthFor` values, and two changes could run at once.
  const desk = useAccountDesk(page, account, recentAuth);
  return (
    <>
      <SettingsGroup title={t('account.section.signedIn')}>
        <GroupBody>
          <Text selectable style={type.bodyStrong}>
            {account.email}
          </Text>
        </GroupBody>
      </SettingsGroup>
      <PasswordGroup desk={desk} />
      <TwoStepGroup desk={desk} />
      <SettingsSyncCard />
      <DevicesCard devices={page.devices} onRename={page.renameDevice} onRemove={page.removeDevice} />
      <SignOutGroup desk={desk} />
      <DeleteGroup desk={desk} />
    </>
  );
}

function SignOutGroup({ desk }: DeskProps) {
  const t = useT();
  const { busy, run, page, note } = desk;

  async function signOut(everywhere: boolean) {
    const answer = await run(everywhere ? 'signOutAll' : 'signOut', () => page.client.signOut(everywhere));
    // Without an answer the page stays as it is: no note, no report, no move.
    if (!answer) return;
    // 'session' is the place this group lists in `notes`, so the error shows beside the buttons
    // and the page stays signed in.
    if (answer.status === 'error') return note('session', errorNote(answer.message));
    trackAccountSignedOut(everywhere);
    // Leaving the signed-in phase makes `go` count a new turn, tell the station and empty the
    // devices and recovery codes. A load begun before then finds the turn changed and drops its
    // answer. The note has to go along in this call, since `go` clears the page's note when given
    // none.
    page.go({ kind: 'signed-out' }, okNote(t('account.signedOut')));
  }

  return (
    <DeskGroup
      desk={desk}
      title={t('account.section.signOut')}
      detail={t('account.signOut.detail')}
      notes={['session']}
    >
      <AccountButton
        label={t('account.signOut')}
        {...actionState(busy, 'signOut')}
        onPress={() => void signOut(false)}
      />
      <AccountButton
        label={t('account.signOutAll')}
        {...actionState(busy, 'signOutAll')}
        onPress={() => void signOut(true)}
      />
    </DeskGroup>
  );
}
