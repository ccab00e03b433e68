import { useCallback, useEffect, useRef, useState } from 'react';
import type { AccountAnswer, AccountDevice } from '../../../engine/features/cloud';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { noteApp } from '../../../foundation/logs/app-log';
import { useScreenFocused } from '../../../ui';
import type { AccountClient } from './account-client';
import type { AccountNote } from './account-note';
import { type AccountPhase, phaseAfterLoad } from './account-rules';
import { useAccountClient } from './use-account-client';

/** What the account screen holds while it is open. Nothing of it is kept. */
export interface AccountPage {
  readonly client: AccountClient;
  readonly phase: AccountPhase;
  readonly note: AccountNote | null;
  readonly setNote: (note: AccountNote | null) => void;
  /** Those of the last load. */
  readonly devices: readonly AccountDevice[];
  /** They are shown once, so they outlast a load that fails. */
  readonly recoveryCodes: readonly string[] | null;
  readonly setRecoveryCodes: (codes: readonly string[] | null) => void;
  /** Moves the page on. Without a note the one on show goes. */
  readonly go: (phase: AccountPhase, note?: AccountNote | null) => void;
  /** Asks the back-end anew. Answers whether this device is signed in. */
  readonly load: () => Promise<boolean>;
  readonly tryAgain: () => void;
  readonly renameDevice: (device: AccountDevice, name: string | null) => Promise<void>;
  readonly removeDevice: (device: AccountDevice) => Promise<void>;
}

export function useAccountPage(): AccountPage {
  const client = useAccountClient();
  const ready = useEngineValue((engine) => engine.ready);
  const noteAccount = useEngineValue((engine) => engine.noteAccount);
  const setDeviceName = useEngineValue((engine) => engine.setDeviceName);
  const syncSettingsNow = useEngineValue((engine) => engine.syncSettingsNow);
  const [phase, setPhase] = useState<AccountPhase>({ kind: 'loading' });
  const [note, setNote] = useState<AccountNote | null>(null);
  const [devices, setDevices] = useState<readonly AccountDevice[]>([]);
  const [recoveryCodes, setRecoveryCodes] = useState<readonly string[] | null>(null);
  /** Counts sign-ins and sign-outs: an answer from before one is out of date. */
  const turns = useRef(0);

  const tellStation = useCallback(
    (answer: AccountAnswer) => detached('account.note', noteAccount(answer)),
    [noteAccount],
  );

  const load = useCallback(async () => {
    const turn = turns.current;
    const answer = await client.load();
    if (turn !== turns.current) return false;
    setPhase((current) => phaseAfterLoad(current, answer));
    const listed = answer.status === 'signed-in' ? answer.devices : [];
    setDevices(listed);
    tellStation(answer);
    if (answer.status !== 'signed-in') return false;
    detached('account.deviceName', setDeviceName(listed.find(({ current }) => current)?.name ?? null));
    return true;
  }, [client, tellStation, setDeviceName]);

  useEffect(() => {
    if (ready) detached('account.load', load());
  }, [ready, load]);

  // The link in the e-mail signs in on a screen above this one.
  const awaitsLink = useScreenFocused() && phase.kind === 'check-email';
  useEffect(() => {
    // What stood above the wait for the e-mail, such as that the address isn't confirmed, is settled by then.
    const look = async () => void ((await load()) && setNote(null));
    if (awaitsLink) detached('account.load', look());
  }, [awaitsLink, load]);
  useNotedPhase(phase);

  function go(next: AccountPhase, reason: AccountNote | null = null) {
    if (next.kind === 'signed-in') {
      turns.current++;
      tellStation({ status: 'signed-in', account: next.account, recentAuth: next.recentAuth, devices: [] });
    } else if (phase.kind === 'signed-in') {
      turns.current++;
      tellStation({ status: 'signed-out' });
      setDevices([]);
      setRecoveryCodes(null);
    }
    setPhase(next);
    setNote(reason);
  }

  return {
    client,
    phase,
    note,
    setNote,
    devices,
    recoveryCodes,
    setRecoveryCodes,
    go,
    load,
    tryAgain() {
      setPhase({ kind: 'loading' });
      detached('account.load', load());
    },
    async renameDevice({ id }, name) {
      const answer = await client.renameDevice(id, name);
      if (answer.status !== 'ok') return;
      const { device } = answer;
      setDevices((shown) => shown.map((other) => (other.id === id ? device : other)));
      if (device.current) await setDeviceName(device.name);
      await syncSettingsNow();
    },
    async removeDevice({ id }) {
      const answer = await client.removeDevice(id);
      if (answer.status !== 'ok') return;
      setDevices((shown) => shown.filter((other) => other.id !== id));
      await syncSettingsNow();
    },
  };
}

function useNotedPhase(phase: AccountPhase): void {
  const label = phase.kind === 'check-email' ? `${phase.kind} (${phase.flow})` : phase.kind;
  useEffect(() => {
    if (label !== 'loading') noteApp('account', `screen: ${label}`);
  }, [label]);
}
