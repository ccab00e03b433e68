/*
 * Lets the user choose a Bluetooth LE device through the browser's own chooser and stores it in
 * the channel. A press opens the chooser, its answer is written to the channel, and a lost link to
 * that same device is then told to reconnect. While the chooser is open the button gives way to a
 * status text, and an error is shown below until the next try.
 */
import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { asError } from '../../../foundation/as-error';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { isSupported, remembersPicked, requestDevice } from '../../../links/bluetooth/ble';
import type { Channel } from '../../../links/channels/channel';
import type { TransportState } from '../../../links/transport';
import { SectionHeading, SmallButton, useShared, useTheme } from '../../../ui';
import { useChannelWriter } from '../channel/channel-editor';
import { useLink } from '../use-link';
import { chooseDevice } from './choose-device';

/** The device of a Bluetooth LE channel in a browser, which lets no page scan and has a chooser of its own. */
export function BleDevicePicker({ channel }: { readonly channel: Channel }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { edit } = useChannelWriter(channel.id);
  const reconnect = useEngineValue((engine) => engine.reconnect);
  // The chooser can stay open for long while pick() keeps the values of the render in which it was
  // pressed. A ref that is refreshed on each render lets it read the link's state as it is after
  // the wait.
  const state = useRef<TransportState>(undefined);
  state.current = useLink(channel.id)?.state;
  const [isChoosing, setChoosing] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);
  const { bleAddress, bleName } = channel;

  async function pick() {
    setChoosing(true);
    setProblem(null);
    // A rejection is turned into the shown problem and leaves the result undefined, so the check
    // below ends the function. The choosing flag is cleared either way, otherwise the button would
    // not come back.
    const picked = await requestDevice()
      .catch((error: unknown) => setProblem(asError(error).message))
      .finally(() => setChoosing(false));
    if (!picked) return;
    // A company id of -1 is also what the scan list stores for a device that reports none.
    const device = { bleAddress: picked.address, bleName: picked.name, bleCompanyId: -1, bleService: picked.offers };
    // The link may have come back while the user was choosing.
    const isLost = state.current !== undefined && state.current !== 'connected';
    // Awaited so that the reconnect comes after the choice has been written. The address compared
    // below is still the one from before, as this call closed over the old channel: with 'a1'
    // stored and 'a1' picked again it dials, with 'b2' stored it doesn't.
    await edit((channels) => chooseDevice(channels, channel.id, device));
    // To its link the same device is no change: it would go on asking for the choice until its next attempt.
    if (isLost && picked.address === bleAddress) await reconnect(channel.id);
  }

  // Without support in the browser there is neither a device nor a button to show, only the
  // reason.
  function choice() {
    if (!isSupported()) return <Text style={type.secondary}>{t('channel.ble.web.unsupported')}</Text>;
    return (
      <>
        {bleAddress === '' ? (
          <Text style={type.secondary}>{t('channel.ble.web.none')}</Text>
        ) : (
          <View>
            <Text style={type.bodyStrong}>{bleName || t('channel.ble.unnamed')}</Text>
            <Text style={type.caption}>
              {t(remembersPicked() ? 'channel.ble.web.reconnects' : 'channel.ble.web.reconnectHint')}
            </Text>
          </View>
        )}
        {isChoosing ? (
          <Text role="status" style={type.secondary}>
            {t('channel.ble.web.choosing')}
          </Text>
        ) : (
          <SmallButton
            ownLine
            label={t('channel.ble.web.choose')}
            onPress={() => detached('channel.bleSelect', pick())}
          />
        )}
        {problem !== null && (
          <Text role="alert" style={shared.errorText}>
            {problem}
          </Text>
        )}
      </>
    );
  }

  return (
    <>
      <SectionHeading label={t('channel.ble.web.section')} />
      <View style={shared.block}>{choice()}</View>
    </>
  );
}
