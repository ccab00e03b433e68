/*
 * Two small buttons that act on a single link or channel through the engine: one dials again, the
 * other sends beacons. Each holds its own busy state, which disables it and changes its label
 * until the work has settled. The work runs through detached, so the press handler doesn't wait
 * for it.
 */
import { useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { channelNameFor } from '../../links/channels/channel-path';
import { hapticTap, MiniButton, useAnnounce } from '../../ui';
import { useFlash } from './flash';

const SENT_MS = 2000;

/** Dials one link again. */
export function ReconnectButton({ linkId }: { readonly linkId: string }) {
  const t = useT();
  const reconnect = useEngineValue((engine) => engine.reconnect);
  const channel = useEngineValue(({ config }) => channelNameFor(config.channels, linkId));
  const [dialling, setDialling] = useState(false);

  function dial() {
    setDialling(true);
    // The button comes back after a failed dial too, since finally runs either way.
    detached(
      'radio.reconnect',
      reconnect(linkId).finally(() => setDialling(false)),
    );
  }

  return (
    <MiniButton
      label={t(dialling ? 'transport.reconnecting' : 'transport.reconnect')}
      spoken={t('transport.reconnect.a11y', { channel })}
      disabled={dialling}
      onPress={dial}
    />
  );
}

/** Sends the beacons that are on, over this channel alone. */
export function ChannelBeaconButton({
  channelId,
  onProblem,
}: {
  readonly channelId: string;
  /** Why nothing went out; null once it has, and while it is being tried. */
  readonly onProblem: (problem: string | null) => void;
}) {
  const t = useT();
  const beaconNow = useEngineValue((engine) => engine.beaconNow);
  const refresh = useEngineValue((engine) => engine.refresh);
  const channel = useEngineValue(({ config }) => channelNameFor(config.channels, channelId));
  // A callsign of spaces alone counts as none, and then the button stays disabled even with a
  // beacon switched on.
  const hasBeacon = useEngineValue(
    ({ config }) => config.callsign.trim() !== '' && config.beacons.some(({ enabled }) => enabled),
  );
  const [sending, setSending] = useState(false);
  const [justSent, flashSent] = useFlash(SENT_MS);
  useAnnounce(justSent ? t('transport.beacon.sent') : null);

  async function send() {
    hapticTap();
    // Clears the last attempt's problem before the new one starts.
    onProblem(null);
    setSending(true);
    try {
      const problem = await beaconNow({ channel: channelId });
      // A null answer means success; any other is the problem's text, handed to the parent to
      // show.
      if (problem === null) flashSent();
      else onProblem(problem);
      // Awaited inside the try, so the button stays busy until the refresh is done.
      await refresh();
    } finally {
      setSending(false);
    }
  }

  return (
    <MiniButton
      label={t(sending ? 'transport.beaconing' : justSent ? 'transport.beacon.sent' : 'transport.beacon')}
      spoken={t('transport.beacon.a11y', { channel })}
      disabled={sending || justSent || !hasBeacon}
      onPress={() => detached('radio.channelBeacon', send())}
    />
  );
}
