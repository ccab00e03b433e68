import { useState } from 'react';
import type { Account } from '../../../engine/features/cloud';
import { type OneAction, useOneAction } from '../../../ui';
import { type AccountNote, errorNote } from './account-note';
import { signInProblem } from './account-rules';
import type { AccountPage } from './use-account-page';

type DeskAction = 'password' | 'twoStepOn' | 'twoStepConfirm' | 'twoStepOff' | 'signOut' | 'signOutAll' | 'delete';

/** The places of the page that tell how something ended. */
export type DeskNote = 'password' | 'twoStepOn' | 'twoStepOff' | 'session' | 'delete';

/** Changes that the back-end makes only for somebody whose sign-in was confirmed lately. */
type GuardedChange = 'password' | 'twoStepOn' | 'twoStepOff' | 'delete';

/** What the groups of the signed-in page share: one action at a time, and one question who is there. */
export interface AccountDesk extends OneAction<DeskAction> {
  readonly page: AccountPage;
  readonly account: Account;
  readonly recentAuth: boolean;
  readonly notes: Readonly<Partial<Record<DeskNote, AccountNote | null>>>;
  readonly note: (place: DeskNote, note: AccountNote | null) => void;
  /** The change that waits until the user has confirmed who they are. */
  readonly reauthFor: GuardedChange | null;
  readonly askWho: (change: GuardedChange | null) => void;
  /** Tells why a change was not made, or asks for what it waits for. */
  readonly refused: (
    change: GuardedChange,
    answer: { readonly status: string; readonly message?: string } | undefined,
  ) => void;
  /** Goes on with the change once the page knows that the user has confirmed it. */
  readonly confirmed: (goOn?: () => Promise<void>) => Promise<void>;
}

export function useAccountDesk(page: AccountPage, account: Account, recentAuth: boolean): AccountDesk {
  const actions = useOneAction<DeskAction>();
  const [notes, setNotes] = useState<AccountDesk['notes']>({});
  const [reauthFor, askWho] = useState<GuardedChange | null>(null);
  const note: AccountDesk['note'] = (place, next) => setNotes((shown) => ({ ...shown, [place]: next }));
  return {
    ...actions,
    page,
    account,
    recentAuth,
    notes,
    note,
    reauthFor,
    askWho,
    refused(change, answer) {
      if (answer?.status === 'reauth-required') {
        // What was wrong before is right by now: the question is another one.
        note(change, null);
        askWho(change);
      } else if (answer?.status === 'invalid') note(change, errorNote(signInProblem('invalid', 'totp')));
      else if (answer?.message) note(change, errorNote(answer.message));
    },
    async confirmed(goOn) {
      askWho(null);
      if (await page.load()) await goOn?.();
    },
  };
}
