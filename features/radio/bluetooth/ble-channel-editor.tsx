/*
 * Lays out the settings of a Bluetooth LE channel: the choice of device, the mode, the APRS
 * channel of the radio, and what applies to sending. The device part depends on where the app
 * runs, the rest on the mode and on the device's name. Each row gets the same channel and writes
 * through the same update callback, so a new mode or device comes back as a new channel and the
 * rows are chosen afresh.
 */
import { Text } from 'react-native';
import { isDesktop } from '../../../foundation/desktop';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { looksLikeTidradio } from '../../../links/bluetooth/ble';
import { looksLikeAilunceHa2, looksLikeBbLink } from '../../../links/radios/radio-models';
import { appFacts } from '../../../native/app-facts';
import { ChipField, FieldHeading, GroupBody, SettingsGroup, useTheme } from '../../../ui';
import type { ChannelEditorProps } from '../channel/channel-editor';
import { KissPortRow } from '../channel/kiss-port-row';
import { LineEndingRow } from '../channel/line-ending-row';
import { TxDelayRow } from '../channel/tx-delay-row';
import { UntriedNote } from '../device-parts';
import { BenshiAprsChannel } from './benshi-aprs-channel';
import { BleDevicePicker } from './ble-device-picker';
import { BleDeviceScan } from './ble-device-scan';
import { ReceiveOnlyRadioNote, useBleReceiveOnly } from './ble-receive-only';

/** A TNC, a tracker or a radio that is reached over Bluetooth LE. */
export function BleChannelEditor({ channel, update }: ChannelEditorProps) {
  const t = useT();
  // The platform is 'web' in the desktop app too, so that alone doesn't tell a browser page. A
  // page gets the browser's own chooser, everything else the list of a scan.
  const isPage = appFacts.platform === 'web' && !isDesktop();
  const { bleMode, bleName } = channel;
  return (
    <>
      {isPage ? <BleDevicePicker channel={channel} /> : <BleDeviceScan channel={channel} />}
      <UntriedNote />
      <SettingsGroup>
        <GroupBody>
          <ChipField
            label={t('channel.ble.mode')}
            info={{ placement: 'channel.ble.mode', docs: 'ble-tnc' }}
            value={bleMode}
            options={[
              { value: 'auto', label: t('channel.ble.mode.auto'), help: t('channel.ble.mode.autoHelp') },
              { value: 'kiss', label: t('channel.ble.mode.kiss'), help: t('channel.ble.mode.kissHelp') },
              { value: 'text', label: t('channel.ble.mode.text'), help: t('channel.ble.mode.textHelp') },
            ]}
            onChange={(chosen) => update({ bleMode: chosen })}
          />
        </GroupBody>
      </SettingsGroup>
      <BenshiAprsChannel channel={channel} deviceName={bleName} />
      <SettingsGroup>
        <Sending channel={channel} update={update} />
        {bleMode !== 'text' && <KissPortRow channel={channel} update={update} />}
      </SettingsGroup>
    </>
  );
}

/** Devices that must not be sent TNC parameters, and why. */
const WITHOUT_PARAMETERS: readonly (readonly [is: (name: string) => boolean, why: MessageKey])[] = [
  [looksLikeBbLink, 'channel.txDelay.bbLink'],
  [looksLikeTidradio, 'channel.txDelay.tidradio'],
  [looksLikeAilunceHa2, 'channel.txDelay.ailunceHa2'],
];

/**
 * Picks one of four contents for the same place, and the order decides. Text mode comes first,
 * because a line ending matters there whatever the device is. Then come a radio that only
 * receives, a device in the table above, and last the ordinary delay setting.
 */
function Sending({ channel, update }: ChannelEditorProps) {
  const { type } = useTheme();
  const t = useT();
  // Called before the first return although text mode makes no use of it, since hooks must run in
  // the same order on every render.
  const isReceiveOnly = useBleReceiveOnly(channel);
  if (channel.bleMode === 'text') return <LineEndingRow channel={channel} update={update} />;
  if (isReceiveOnly) return <ReceiveOnlyRadioNote />;
  // The first matching test wins. Without a match, find gives undefined and the empty array takes
  // its place, so that destructuring leaves the reason undefined instead of throwing.
  const [, why] = WITHOUT_PARAMETERS.find(([is]) => is(channel.bleName)) ?? [];
  if (why === undefined) return <TxDelayRow channel={channel} update={update} />;
  return (
    <GroupBody>
      <FieldHeading strong label={t('channel.txDelay')} />
      <Text style={type.caption}>{t(why)}</Text>
    </GroupBody>
  );
}
