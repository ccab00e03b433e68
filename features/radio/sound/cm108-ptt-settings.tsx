/*
 * Renders the settings that choose a CM108 sound card and one of its GPIO pins for keying the
 * radio. The listed cards come from the station's sound modem and the stored choice from the
 * channel, and the two are matched anew on each render, so the component keeps no copy of the
 * choice. Picking a chip writes through update; asking for access or rescanning rereads the list.
 */
import { View } from 'react-native';
import { useStation } from '../../../engine/use-station';
import { desktopOs, isDesktop } from '../../../foundation/desktop';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { CM108_PINS, chosenCm108Device, cm108DeviceLabel } from '../../../links/sound/audio-channel';
import type { Cm108Device } from '../../../native/link-modules/api';
import { ChipChoice, FieldHeading, GroupBody, SmallButton, useShared } from '../../../ui';
import type { ChannelEditorProps } from '../channel/channel-editor';
import { AccentNote } from '../device-parts';
import { useListing } from '../use-listing';
import { DeviceField, ListedChips } from './device-chips';

const GUIDE = 'afsk-audio-modem';

/** Which sound card keys the radio, and by which of its pins. Stands in a settings group. */
export function Cm108PttSettings({ channel, update }: ChannelEditorProps) {
  const shared = useShared();
  const t = useT();
  const { soundModem } = useStation();
  const { found, reread } = useListing(soundModem.keyingCards);
  const { audioPttCm108VendorId: vendorId, audioPttCm108ProductId: productId } = channel;

  // The empty array only lets the matching below run before a list has arrived. Where "not read
  // yet" and "no card" differ, found itself has to be asked, as isMissing and the none text do.
  const cards = found ?? [];
  // An id of 0 means automatic. pick(null) stores exactly that, so the two must stay in step.
  const isAutomatic = vendorId <= 0;
  const chosen = chosenCm108Device(cards, vendorId, productId, channel.audioPttCm108Path);
  // Without the null check a stored card would be shown as missing until the first list is in.
  const isMissing = found !== null && !isAutomatic && !chosen;
  // With the automatic choice and exactly one card listed, that card counts as the one in use, so
  // its access note can appear although no device was picked. With two cards the result rests on
  // chosenCm108Device alone.
  const used = isAutomatic && cards.length === 1 ? cards[0] : chosen;

  // All four fields go into one update, so ids, name and path describe the same card. The name is
  // stored to label the chip while the card is unplugged.
  function pick(card: Cm108Device | null) {
    update({
      audioPttCm108VendorId: card?.vendorId ?? 0,
      audioPttCm108ProductId: card?.productId ?? 0,
      audioPttCm108Name: card?.name ?? '',
      audioPttCm108Path: card?.path ?? '',
    });
  }

  // Rereads after a failed request too, because the note and the button follow the accessible flag
  // of the listed card. The failure itself still reaches detached.
  const allow = (card: Cm108Device) => soundModem.allowKeyingCard(card).finally(reread);
  const label = t('audio.ptt.cm108.device');
  const pin = t('audio.ptt.cm108.pin');
  return (
    <>
      <GroupBody>
        <DeviceField
          label={label}
          info={{ placement: 'audio.ptt.cm108.device', docs: GUIDE, text: t('audio.ptt.cm108.automatic.help') }}
          none={found?.length === 0 ? t('audio.ptt.cm108.none') : null}
        >
          <ListedChips
            label={label}
            automatic={{ label: t('audio.ptt.cm108.automatic'), chosen: isAutomatic, onPress: () => pick(null) }}
            devices={cards}
            idOf={(card) => card.path}
            labelOf={cm108DeviceLabel}
            chosen={chosen}
            missing={isMissing ? cm108DeviceLabel({ vendorId, productId, name: channel.audioPttCm108Name }) : null}
            onPick={pick}
          />
        </DeviceField>
        {used && !used.accessible && <AccentNote text={t(refusal())} />}
        <View style={shared.chipRow}>
          {used && !used.accessible && !isDesktop() && (
            <SmallButton
              label={t('audio.ptt.cm108.allow')}
              onPress={() => detached('audio.allowKeyingCard', allow(used))}
            />
          )}
          <SmallButton label={t('channel.rescan')} onPress={() => void reread()} />
        </View>
      </GroupBody>
      <View style={shared.groupDivider} />
      <GroupBody>
        <View>
          <FieldHeading
            strong
            label={pin}
            info={{ placement: 'audio.ptt.cm108.pin', docs: GUIDE, text: t('audio.ptt.cm108.pin.help') }}
          />
          <ChipChoice
            label={pin}
            value={channel.audioPttCm108Pin}
            options={CM108_PINS.map((value) => ({ value, label: `GPIO${value}` }))}
            onChange={(audioPttCm108Pin) => update({ audioPttCm108Pin })}
          />
        </View>
      </GroupBody>
    </>
  );
}

/** A phone can ask its user for the card; a computer's user has to see to it outside the app. */
function refusal() {
  if (!isDesktop()) return 'audio.ptt.cm108.permission';
  return desktopOs() === 'linux' ? 'audio.ptt.cm108.refused' : 'audio.ptt.cm108.refusedOther';
}
