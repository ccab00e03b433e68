import { useState } from 'react';
import { Text } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { channelNameFor } from '../../links/channel-path';
import { hapticTap, makeStyles, Touchable, useShared } from '../../ui';
import { useFlash } from './flash';

const SENT_MS = 2000;

interface MiniButtonProps {
  readonly text: string;
  readonly label: string;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

function MiniButton({ text, label, disabled, onPress }: MiniButtonProps) {
  const shared = useShared();
  const styles = useStyles();
  return (
    <Touchable
      role="button"
      aria-label={label}
      disabled={disabled}
      onPress={onPress}
      style={[shared.miniButton, disabled && styles.disabled]}
    >
      <Text style={shared.miniButtonText}>{text}</Text>
    </Touchable>
  );
}

/** Dials one link again. */
export function ReconnectButton({ linkId }: { readonly linkId: string }) {
  const t = useT();
  const reconnect = useEngineValue((engine) => engine.reconnect);
  const channel = useEngineValue(({ config }) => channelNameFor(config.channels, linkId));
  const [dialling, setDialling] = useState(false);

  function dial() {
    setDialling(true);
    detached(
      'radio.reconnect',
      reconnect(linkId).finally(() => setDialling(false)),
    );
  }

  return (
    <MiniButton
      text={t(dialling ? 'transport.reconnecting' : 'transport.reconnect')}
      label={t('transport.reconnect.a11y', { channel })}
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
  const hasBeacon = useEngineValue(
    ({ config }) => config.callsign.trim() !== '' && config.beacons.some(({ enabled }) => enabled),
  );
  const [sending, setSending] = useState(false);
  const [justSent, flashSent] = useFlash(SENT_MS);

  async function send() {
    hapticTap();
    onProblem(null);
    setSending(true);
    try {
      const problem = await beaconNow({ channel: channelId });
      if (problem === null) flashSent();
      else onProblem(problem);
      await refresh();
    } finally {
      setSending(false);
    }
  }

  return (
    <MiniButton
      text={t(sending ? 'transport.beaconing' : justSent ? 'transport.beacon.sent' : 'transport.beacon')}
      label={t('transport.beacon.a11y', { channel })}
      disabled={sending || justSent || !hasBeacon}
      onPress={() => detached('radio.channelBeacon', send())}
    />
  );
}

const useStyles = makeStyles(() => ({ disabled: { opacity: 0.45 } }));
