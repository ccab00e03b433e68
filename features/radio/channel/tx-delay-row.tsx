/*
 * Draws a switch for sending a TNC its settings and, below it, the choice of the transmit delay.
 * The delay can be chosen only while it has an effect, which is when the station's own modem is at
 * work or the switch is on. For that modem the switch isn't drawn.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { sendsTncConfig } from '../../../links/channels/channel';
import { describeTxDelay, TX_DELAY_CHOICES } from '../../../links/channels/tx-delay';
import {
  ChipChoice,
  FieldHeading,
  GroupBody,
  makeStyles,
  onComputer,
  ToggleRow,
  useShared,
  useTheme,
} from '../../../ui';
import type { ChannelEditorProps } from './channel-editor';

interface TxDelayRowProps extends ChannelEditorProps {
  /** The station's own modem keys the radio, so nothing has to be sent to a TNC. */
  readonly isModem?: boolean;
}

/** How long the radio transmits before the data begins. Stands in a settings group. */
export function TxDelayRow({ channel, update, isModem = false }: TxDelayRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { txDelay } = channel;
  const isSent = sendsTncConfig(channel);
  // Network channels keep this switch in tcpSendTncConfig and all others in sendTncConfig. The
  // handler below has to write the field that fits the type, and the text for the switched-on
  // state differs as well.
  const isShared = channel.type === 'network';
  // A network channel with the switch off gives false: the chips are faded and disabled, a caption
  // says that the delay isn't sent, and the stored delay stays marked. With isModem set the result
  // is true whatever the channel says about a TNC.
  const inUse = isModem || isSent;
  const onText = isShared ? 'channel.tncConfig.onShared' : 'channel.tncConfig.on';
  const help = t(onComputer() ? 'channel.txDelay.help.computer' : 'channel.txDelay.help');
  return (
    <>
      {!isModem && (
        <>
          <ToggleRow
            title={t('channel.tncConfig')}
            detail={t(isSent ? onText : 'channel.tncConfig.offShort')}
            info={{ placement: 'channel.tncConfig', text: t('channel.tncConfig.off') }}
            value={isSent}
            onChange={(on) => update(isShared ? { tcpSendTncConfig: on } : { sendTncConfig: on })}
          />
          <View style={shared.groupDivider} />
        </>
      )}
      <GroupBody>
        <View style={!inUse && styles.unused}>
          <FieldHeading
            strong
            label={t('channel.txDelay')}
            info={{
              placement: 'channel.txDelay',
              text: isModem ? help : `${help}\n\n${t('channel.txDelay.tnc')}`,
            }}
          />
          <ChipChoice
            label={t('channel.txDelay')}
            value={txDelay}
            options={TX_DELAY_CHOICES.map((value) => ({ value, label: describeTxDelay(value) }))}
            disabled={!inUse}
            onChange={(value) => update({ txDelay: value })}
          />
        </View>
        {!inUse && <Text style={type.caption}>{t('channel.txDelay.notSent')}</Text>}
      </GroupBody>
    </>
  );
}

const useStyles = makeStyles(() => ({ unused: { opacity: 0.5 } }));
