/*
 * Renders the parts of a file offer from another station: a sentence that describes it, then
 * either the decline and accept buttons or, once it has lapsed, a notice with a remove button. A
 * caller picks between the two with useLapsed. A press hands the offer's id to the runtime, and
 * the result goes to detached.
 */
import { Text, View } from 'react-native';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { formatBytes, SmallButton, useNow, useTheme, WideButton } from '../../ui';
import { aboutAirTime } from './airtime';
import { type IncomingRadioTransfer, offerLapsed } from './pacsat/radio-transfer';
import { ASSUMED_LINK } from './transfers/channel-transfer';
import type { RadioFilesControls } from './use-radio-files';

export interface OfferProps {
  readonly offer: IncomingRadioTransfer;
  readonly channelId: string;
  /**
   * While this is null the words still show, with the assumed link speed, and a press reaches no
   * transfer.
   */
  readonly runtime: RadioFilesControls | null;
}

/** Who sends what, and how long it takes. */
export function OfferWords({ offer, channelId, runtime }: OfferProps) {
  const { type } = useTheme();
  const t = useT();
  const { from, name, size, totalBytes, toAll } = offer;
  const { bps, measured } = runtime?.linkFor(channelId) ?? ASSUMED_LINK;
  // The time is reckoned from totalBytes, header included and body as sent, while size is the
  // unpacked content, so the two differ for a compressed file.
  const facts = { from, name, size: formatBytes(size), time: aboutAirTime(t, totalBytes, bps, measured) };
  return <Text style={type.body}>{t(toAll ? 'files.offer.bodyAll' : 'files.offer.body', facts)}</Text>;
}

/** Whether an offer can no longer be accepted. It shows by itself when that happens. */
export function useLapsed(offer: IncomingRadioTransfer): boolean {
  return offerLapsed(offer, useNow(offer.state === 'offered'));
}

export function ExpiredOffer({ offer: { id, from }, runtime }: Omit<OfferProps, 'channelId'>) {
  const { type } = useTheme();
  const t = useT();
  return (
    <>
      <Text style={type.secondary}>{t('files.offer.expired', { from })}</Text>
      <SmallButton ownLine label={t('files.remove')} onPress={() => detached('files.forget', runtime?.forget(id))} />
    </>
  );
}

export function OfferButtons({ offer: { id }, runtime }: Omit<OfferProps, 'channelId'>) {
  const t = useT();
  return (
    <View style={styles.buttons}>
      <View style={styles.button}>
        <WideButton label={t('files.decline')} onPress={() => detached('files.decline', runtime?.decline(id))} />
      </View>
      <View style={styles.button}>
        <WideButton
          label={t('files.accept')}
          tone="main"
          onPress={() => detached('files.accept', runtime?.accept(id))}
        />
      </View>
    </View>
  );
}

/**
 * The const assertion keeps 'row' a literal type, and the equal flex shares the width evenly
 * between both buttons.
 */
const styles = {
  buttons: { flexDirection: 'row', gap: 10 },
  button: { flex: 1 },
} as const;
