/*
 * Lays out the settings of a classic Bluetooth channel, whose device is chosen among radios
 * already paired with the system. A listing supplies the radios, an error or an obstacle, and is
 * read again when the sheet opens or the user asks for it. Whatever stands in the way becomes one
 * note, which is shown both on the page and in the sheet, where it takes the place of the rows. A
 * choice closes the sheet and is written to the channel in the background.
 */
import { useState } from 'react';
import { View } from 'react-native';
import type { PairedRadios } from '../../../engine/links/link-devices';
import { useStation } from '../../../engine/use-station';
import { desktopOs, desktopOsName, isDesktop } from '../../../foundation/desktop';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { looksLikeTnc } from '../../../links/bluetooth/bt-classic';
import { appFacts } from '../../../native/app-facts';
import type { PairedBtDevice } from '../../../native/link-modules/api';
import { SettingsGroup, SmallButton, useShared } from '../../../ui';
import { type ChannelEditorProps, useChannelWriter } from '../channel/channel-editor';
import { KissPortRow } from '../channel/kiss-port-row';
import { TxDelayRow } from '../channel/tx-delay-row';
import { Advice, type AdviceProps } from '../device-parts';
import { type SystemPage, useSystemAdvice } from '../system-advice';
import { useListing } from '../use-listing';
import { BenshiAprsChannel } from './benshi-aprs-channel';
import { chooseDevice } from './choose-device';
import { ChosenDevice, DeviceOption, DeviceSheet, DeviceSheetNote } from './device-sheet';

/** A TNC, or a radio with one inside, that was paired with the phone or the computer. */
export function BluetoothChannelEditor({ channel, update }: ChannelEditorProps) {
  const shared = useShared();
  const t = useT();
  const { linkDevices } = useStation();
  const { edit } = useChannelWriter(channel.id);
  const { found, error, reread } = useListing(linkDevices.pairedRadios);
  const advise = useSystemAdvice('channel.btOpenSettings', reread);
  const [choosing, setChoosing] = useState(false);
  const { btAddress, btName, enabled } = channel;
  const rescan = () => void reread();

  function choose(radio: PairedBtDevice) {
    setChoosing(false);
    // Choosing the device that an enabled channel already has would change nothing, so nothing is
    // written. A disabled channel is written even with the same device.
    if (enabled && radio.address === btAddress) return;
    const device = { btAddress: radio.address, btName: radio.name };
    detached(
      'channel.btSelect',
      edit((channels) => chooseDevice(channels, channel.id, device)),
    );
  }

  // An error goes before a found obstacle. Null means either that the radios are listed or that
  // there is no result yet, so the caller must look at the result itself to tell an empty list
  // from a pending one.
  function obstacle(): AdviceProps | null {
    if (error !== null) return advise(error, 'app');
    if (!found || found.kind === 'listed') return null;
    const { text, page } = OBSTACLES[found.kind];
    return advise(t(text), page);
  }

  const note = obstacle();
  // Empty as well while the listing is pending or blocked, which is why the text about missing
  // radios also asks for the kind 'listed'.
  const radios = found?.kind === 'listed' ? found.radios : [];
  return (
    <>
      <ChosenDevice
        device={btAddress === '' ? null : { name: btName || btAddress, address: btAddress }}
        active={enabled}
        onPress={() => {
          // The list is read again on each opening, so a radio that was paired since the last
          // reading turns up without a press on the rescan button.
          setChoosing(true);
          rescan();
        }}
      />
      {note && (
        <View style={shared.block}>
          <Advice {...note} />
        </View>
      )}
      <DeviceSheet
        visible={choosing}
        onClose={() => setChoosing(false)}
        title={t('channel.bt.paired')}
        action={<SmallButton label={t('channel.rescan')} onPress={rescan} />}
      >
        {note && <DeviceSheetNote {...note} />}
        {!note && found?.kind === 'listed' && radios.length === 0 && <NoRadios bindLines={found.bindLines} />}
        {!note &&
          [...radios.filter(looksLikeTnc), ...radios.filter((radio) => !looksLikeTnc(radio))].map((radio) => (
            <DeviceOption
              key={radio.address}
              name={radio.name || radio.address}
              detail={radio.address}
              likely={looksLikeTnc(radio)}
              chosen={radio.address === btAddress}
              onPress={() => choose(radio)}
            />
          ))}
      </DeviceSheet>
      <BenshiAprsChannel channel={channel} deviceName={btName} />
      <SettingsGroup>
        <TxDelayRow channel={channel} update={update} />
        <KissPortRow channel={channel} update={update} />
      </SettingsGroup>
    </>
  );
}

/**
 * Derived from the listing's own kinds, so a new one has to be given a text in the table below
 * before this compiles.
 */
type Obstacle = Exclude<PairedRadios['kind'], 'listed'>;

/**
 * Looked up by platform when the module loads, as the reason for having no classic Bluetooth
 * differs between them.
 */
const NO_MODULE = { android: 'channel.bt.noModule', ios: 'channel.bt.noIos', web: 'channel.bt.noWeb' } as const;

/**
 * An entry without a page gives advice with text alone, as there is no system page to name for it.
 */
const OBSTACLES: Readonly<Record<Obstacle, { readonly text: MessageKey; readonly page?: SystemPage }>> = {
  'no-module': { text: NO_MODULE[appFacts.platform] },
  denied: { text: 'channel.bt.denied', page: 'app' },
  'switched-off': { text: 'channel.bt.switchedOff', page: 'bluetooth' },
  'old-host': { text: 'channel.bt.linuxUpdate' },
};

/**
 * Explains an empty list by where the app runs, from the general to the particular: phones first,
 * then desktops other than Linux, and Linux last, which alone looks at the bind lines.
 */
function NoRadios({ bindLines }: { readonly bindLines: readonly string[] }) {
  const t = useT();
  if (!isDesktop()) return <DeviceSheetNote text={t('channel.bt.none')} />;
  // The name of the system goes into the text, and an unknown one leaves its place empty.
  if (desktopOs() !== 'linux') {
    return <DeviceSheetNote text={t('channel.bt.noneDesktop', { os: desktopOsName() ?? '' })} />;
  }
  if (bindLines.length === 0) return <DeviceSheetNote text={t('channel.bt.noneLinux')} />;
  // Blank lines keep each bind line in a paragraph of its own: two of them give three paragraphs,
  // the explanation first.
  return <DeviceSheetNote text={[t('channel.bt.noneLinuxPaired'), ...bindLines].join('\n\n')} />;
}
