import { Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { bleReceiveOnly } from '../../../links/bluetooth/ble';
import type { Channel } from '../../../links/channels/channel';
import { FieldHeading, GroupBody, useTheme } from '../../../ui';
import { useLink } from '../use-link';

/** Whether the radio of a Bluetooth LE channel takes nothing from the station. */
export function useBleReceiveOnly({ id, bleName }: Channel): boolean {
  return bleReceiveOnly(bleName, useLink(id));
}

/** Stands where the settings for transmitting would be. */
export function ReceiveOnlyRadioNote() {
  const { type } = useTheme();
  const t = useT();
  return (
    <GroupBody>
      <FieldHeading strong label={t('channel.ble.receiveOnly')} />
      <Text style={type.caption}>{t('channel.ble.receiveOnly.help')}</Text>
    </GroupBody>
  );
}
