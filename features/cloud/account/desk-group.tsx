import type { ReactNode } from 'react';
import { GroupBody, SettingsGroup } from '../../../ui';
import { AccountNoteBanner } from './account-pieces';
import type { AccountDesk, DeskNote } from './use-account-desk';

export interface DeskProps {
  readonly desk: AccountDesk;
}

interface DeskGroupProps extends DeskProps {
  readonly title: string;
  readonly detail: string;
  /** Which notes stand at its top. */
  readonly notes: readonly DeskNote[];
  readonly children: ReactNode;
}

/** A group of the signed-in page, which tells at its top how its own actions ended. */
export function DeskGroup({ desk, title, detail, notes, children }: DeskGroupProps) {
  return (
    <SettingsGroup title={title} detail={detail}>
      <GroupBody>
        {notes.map((place) => (
          <AccountNoteBanner key={place} note={desk.notes[place] ?? null} onClose={() => desk.note(place, null)} />
        ))}
        {children}
      </GroupBody>
    </SettingsGroup>
  );
}
