import { useMemo } from 'react';
import { expo } from '../../../app.json';
import { useEngineValue } from '../../../engine/use-engine';
import { API_BASE_URL } from '../../../foundation/build-settings';
import { isDesktop } from '../../../foundation/desktop';
import { noteApp } from '../../../foundation/logs/app-log';
import { appFacts } from '../../../native/app-facts';
import { type AccountClient, createAccountClient } from './account-client';
import { type LinkTarget, linkTarget } from './account-rules';

/** The account screens' way to the back-end. */
export function useAccountClient(): AccountClient {
  const auth = useEngineValue((engine) => engine.installAuth);
  return useMemo(
    () => createAccountClient({ baseUrl: API_BASE_URL, auth, note: (line) => noteApp('account', line) }),
    [auth],
  );
}

/** What an e-mailed link should open to sign in on this device: a window of the desktop host has no address to give. */
export function currentLinkTarget(): LinkTarget {
  return linkTarget(appFacts.platform, expo.scheme, isDesktop());
}
