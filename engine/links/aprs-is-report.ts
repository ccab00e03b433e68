import { AprsIsTransport } from '../../links/aprs-is/aprs-is-transport';
import type { Transport } from '../../links/transport';

/** The login that an APRS-IS server has verified, and the server; empty texts when none has. */
export function aprsIsReport(links: readonly Transport[]): {
  readonly aprsIsLogin: string;
  readonly aprsIsServer: string;
} {
  const link = links.find(
    (one): one is AprsIsTransport =>
      one instanceof AprsIsTransport && one.state === 'connected' && one.loginState === 'verified',
  );
  return { aprsIsLogin: link?.loginName().trim().toUpperCase() ?? '', aprsIsServer: link?.serverName ?? '' };
}
