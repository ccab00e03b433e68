/*
 * Lays out the files page: offers first, then running transfers, received files, the form for
 * sending, sent files and the stations accepted without a question. One view from useRadioFiles
 * feeds these sections, and each transfer is sorted into them by its direction and state. Without
 * a runtime the page shows an introduction in their place. The state of the form is held by the
 * screen itself, above that switch.
 */
import { useLocalSearchParams } from 'expo-router';
import { useRef } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  LearnMore,
  routeParam,
  SectionHeading,
  SettingsGroup,
  SettingsPage,
  SmallButton,
  useMotion,
  useShared,
  useTheme,
} from '../../ui';
import { OfferCard, useSetAlwaysAccept } from './offer-card';
import { SendSection } from './sending/send-section';
import { useFileSending } from './sending/use-file-sending';
import { ReceivedFiles, SentFiles } from './stored-files';
import { TransferRow } from './transfer-row';
import { type RadioFilesView, useRadioFiles } from './use-radio-files';

/** Sends files to other stations by radio, and takes theirs. */
export function FilesScreen() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const view = useRadioFiles();
  const list = useRef<ScrollView>(null);
  const motion = useMotion();
  // Offers and transfers stand at the top of the list, so scrolling to 0 brings them into sight.
  // The scroll jumps when motion is turned off.
  const showTransfers = () => list.current?.scrollTo({ y: 0, animated: motion });
  // What was picked stays while the station starts anew.
  const sending = useFileSending(view, routeParam(useLocalSearchParams().to), showTransfers);
  const { runtime, transfers, saved } = view;
  // A file can be in the sent list while it is still a transfer. Its id is dropped from the sent
  // files for that time, so it shows up once.
  const underWay = new Set(transfers.map(({ transfer }) => transfer.id));
  return (
    <SettingsPage title={t('files.title')}>
      <ScrollView
        ref={list}
        style={shared.list}
        contentContainerStyle={shared.listContent}
        keyboardShouldPersistTaps="handled"
      >
        {runtime ? (
          <>
            <Offers view={view} />
            <Transfers view={view} />
            <ReceivedFiles files={saved.received} />
            <SendSection sending={sending} />
            <SentFiles files={saved.sent.filter(({ id }) => !underWay.has(id))} />
            <AlwaysAccepted callsigns={saved.alwaysAccept} />
            <LearnMore slug="files-by-radio" placement="files" />
          </>
        ) : (
          <View style={shared.block}>
            <Text style={type.body}>{t('files.intro')}</Text>
          </View>
        )}
      </ScrollView>
    </SettingsPage>
  );
}

function Offers({ view: { runtime, transfers, saved } }: { readonly view: RadioFilesView }) {
  const t = useT();
  // Mapping to one entry or none filters and narrows the type in one step, so the card receives a
  // transfer known to be incoming and offered.
  const offers = transfers.flatMap(({ transfer, channelId }) =>
    transfer.direction === 'in' && transfer.state === 'offered' ? [{ offer: transfer, channelId }] : [],
  );
  if (offers.length === 0) return null;
  return (
    <>
      <SectionHeading label={t('files.offers')} />
      {offers.map((props) => (
        <OfferCard key={props.offer.id} {...props} runtime={runtime} alwaysAccept={saved.alwaysAccept} />
      ))}
    </>
  );
}

function Transfers({ view: { runtime, transfers } }: { readonly view: RadioFilesView }) {
  const t = useT();
  // Outgoing files stay in whatever state as long as they are among the transfers. Incoming ones
  // are left out while offered, since Offers shows those, and once done. A stalled incoming file
  // is therefore listed here.
  const active = transfers.filter(
    ({ transfer: { direction, state } }) => direction === 'out' || (state !== 'offered' && state !== 'done'),
  );
  if (active.length === 0) return null;
  return (
    <>
      <SectionHeading label={t('files.active')} />
      {active.map((row) => (
        <TransferRow key={row.transfer.id} row={row} runtime={runtime} />
      ))}
    </>
  );
}

/** The stations whose files come in without a question. */
function AlwaysAccepted({ callsigns }: { readonly callsigns: readonly string[] }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Called before the early return, because hooks must run in the same order on each render.
  const setAlwaysAccept = useSetAlwaysAccept();
  if (callsigns.length === 0) return null;
  // Each row's button bears this same word, so the spoken label adds the callsign to tell them
  // apart.
  const remove = t('files.remove');
  return (
    <>
      <SectionHeading label={t('files.alwaysAcceptHeading')} />
      <SettingsGroup>
        {callsigns.map((callsign) => (
          <View key={callsign} style={shared.groupRow}>
            <Text style={[type.callsign, shared.rowText]}>{callsign}</Text>
            <SmallButton
              label={remove}
              spoken={`${remove}, ${callsign}`}
              onPress={() => setAlwaysAccept(callsign, false)}
            />
          </View>
        ))}
      </SettingsGroup>
    </>
  );
}
