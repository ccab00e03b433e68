/*
 * Shows one incoming offer as a card and lets the operator answer it. The words and the time of
 * the offer are there in either case; below them stands the expired notice if the offer has
 * lapsed, or else a switch for accepting this sender's files from now on and the two answer
 * buttons. The switch writes its setting through the station's radioFiles and not through the
 * runtime that the buttons use.
 */
import { Text, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { noteApp } from '../../foundation/logs/app-log';
import { TapSwitch, useClock, useShared, useTheme } from '../../ui';
import { ExpiredOffer, OfferButtons, type OfferProps, OfferWords, useLapsed } from './offer-answer';

interface OfferCardProps extends OfferProps {
  /**
   * Looked up by exact string, so an entry has to be spelled like the offer's from, case included.
   */
  readonly alwaysAccept: readonly string[];
}

/** A file that another station would like to send. */
export function OfferCard({ alwaysAccept, ...props }: OfferCardProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { clock } = useClock();
  const lapsed = useLapsed(props.offer);
  const { from, offeredAt } = props.offer;
  return (
    <View style={shared.block}>
      <View>
        <OfferWords {...props} />
        <Text style={type.caption}>{t('files.offer.at', { time: clock(offeredAt) })}</Text>
      </View>
      {lapsed ? (
        <ExpiredOffer {...props} />
      ) : (
        <>
          <AlwaysAccept from={from} on={alwaysAccept.includes(from)} />
          <OfferButtons {...props} />
        </>
      )}
    </View>
  );
}

function AlwaysAccept({ from, on }: { readonly from: string; readonly on: boolean }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // No state is kept here: the value shown comes down from the alwaysAccept list, while a tap goes
  // out to the station.
  const setAlwaysAccept = useSetAlwaysAccept();
  const label = t('files.alwaysAccept', { from });
  return (
    <View style={shared.rowTrailing}>
      <Text style={[type.bodyStrong, shared.rowText]}>{label}</Text>
      <TapSwitch value={on} label={label} onChange={(accept) => setAlwaysAccept(from, accept)} />
    </View>
  );
}

/** Has a station's files come in without a question, or ask again. */
export function useSetAlwaysAccept(): (callsign: string, on: boolean) => void {
  const { radioFiles } = useStation();
  return (callsign, on) => {
    // Logged before the setting is stored, so the note tells what was asked for, not that it
    // succeeded.
    noteApp('files', `${on ? 'always accepting' : 'no longer always accepting'} files from ${callsign}`);
    detached('files.alwaysAccept', radioFiles.setAlwaysAccept(callsign, on));
  };
}
