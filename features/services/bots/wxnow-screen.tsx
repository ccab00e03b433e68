/*
 * Requests weather readings from a chosen number of stations and lists what came back. The choice
 * is local state that feeds both the preview and the send, while the results and the send status
 * are derived from the messages. A reply therefore reaches the list through the messages, not
 * through the send call.
 */
import { useMemo, useState } from 'react';
import { View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { ChipField, ProblemText, SectionHeading, useShared } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { CommandButton } from '../command-button';
import { lastSent } from '../sent-commands';
import { ServiceLinks } from '../service-intro';
import { useServiceCommands } from '../use-service-commands';
import { type BotProps, BotScreen } from './bot-screen';
import { BotSearches } from './bot-searches';
import { deriveWxSearches, wxSearchAsText } from './weather-searches';
import { StationCard } from './weather-station';

/**
 * The id of the manifest's command. Preview and send both use it, so they can't drift apart.
 */
const CHECK = 'nearest';
/**
 * Strings, as command values are text. The initial choice in Conditions must be one of these, or
 * no chip starts out selected.
 */
const COUNTS = ['1', '2', '3', '5'];

/** The weather near the station as others measure it, through the WXNOW bot. */
export function WxnowScreen() {
  const t = useT();
  return (
    <BotScreen
      service="wxnow"
      title="WXNOW"
      subtitle={t('wxnow.headerSub')}
      missing={t('wxnow.missingManifest')}
      content={Conditions}
    />
  );
}

/**
 * A search without stations yields null instead of cards, and its row falls back to the no-reply
 * text, because joining an empty list gives an empty string. The row's detail is the first raw
 * line of the first station, then the first note, then nothing. Cards are keyed by callsign, so a
 * search must not hold the same station twice.
 */
function Conditions({ manifest, messages }: BotProps) {
  const shared = useShared();
  const t = useT();
  const [count, setCount] = useState('1');
  // Derived again only when the messages change, so choosing another count doesn't repeat the
  // work.
  const searches = useMemo(() => deriveWxSearches(messages), [messages]);
  const commands = useServiceCommands(manifest, {
    refused: t('wxnow.errorCouldNotSend'),
    notSent: t('wxnow.requestFailed'),
  });
  return (
    <>
      <SectionHeading label={t('wxnow.conditionsHeading')} />
      <View style={shared.block}>
        <ChipField
          label={t('wxnow.howManyStations')}
          value={count}
          options={COUNTS.map((value) => ({ value, label: value }))}
          onChange={setCount}
        />
        <CommandButton
          tone="main"
          label={t('wxnow.checkConditions')}
          sending={commands.sending !== null}
          onPress={() => commands.send(CHECK, { count })}
        />
        <CommandPreview addressee={manifest.callsign} text={commands.textOf(CHECK, { count })} />
        <SendStatus message={lastSent(messages, 'n')} label={t('wxnow.sendStatusLabel')} />
        <ProblemText text={commands.problem} />
      </View>
      <BotSearches
        searches={searches}
        heading={t('wxnow.readingsHeading')}
        earlierHeading={t('wxnow.earlierHeading')}
        beaconHint={t('wxnow.needsBeacon')}
        describe={(search) =>
          search.count === null ? t('wxnow.nearest') : t('wxnow.stationsCount', { count: Number(search.count) })
        }
        asText={wxSearchAsText}
        row={({ stations, notes }) => ({
          title: stations.map(({ callsign }) => callsign).join(' · ') || t('bot.noReply'),
          detail: stations[0]?.raw[0] ?? notes[0] ?? '',
        })}
        found={({ stations }) =>
          stations.length === 0
            ? null
            : {
                shown: stations.map((station) => <StationCard key={station.callsign} station={station} />),
                received: [],
              }
        }
      />
      <ServiceLinks manifest={manifest} />
    </>
  );
}
