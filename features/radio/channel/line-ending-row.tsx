/*
 * Offers a choice between a newline and nothing after each packet, and hands the pick to update as
 * bleLineEnding. No state is kept here: the marked option is the stored value, so the mark moves
 * only when the channel comes back changed.
 */
import { useT } from '../../../foundation/locale/i18n-provider';
import { ChipField, GroupBody } from '../../../ui';
import type { ChannelEditorProps } from './channel-editor';

/** What follows each packet that a tracker gets as text. Stands in a settings group. */
export function LineEndingRow({ channel, update }: ChannelEditorProps) {
  const t = useT();
  return (
    <GroupBody>
      <ChipField
        label={t('channel.ble.lineEnding')}
        info={{ placement: 'channel.ble.lineEnding', docs: 'ble-tnc' }}
        value={channel.bleLineEnding}
        options={[
          {
            value: 'newline',
            label: t('channel.ble.lineEnding.newline'),
            help: t('channel.ble.lineEnding.newlineHelp'),
          },
          { value: 'none', label: t('channel.ble.lineEnding.none'), help: t('channel.ble.lineEnding.noneHelp') },
        ]}
        onChange={(bleLineEnding) => update({ bleLineEnding })}
      />
    </GroupBody>
  );
}
