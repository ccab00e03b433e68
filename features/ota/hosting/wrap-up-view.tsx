/*
 * Shows the result of an op that has ended, until the user puts it aside. The talk with the bot is
 * searched for a final score, and that one summary feeds the figures, the map counts, the link and
 * the share card. Until it arrives, the bot's figures show as dashes and the map falls back on the
 * op's own counts. Done stores which op was put aside and sends the tab to its idle page.
 */
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { openExternal, useTheme, useUnits } from '../../../ui';
import { SendStatus } from '../../delivery/send-status';
import { withReferral } from '../../support/external-lookups';
import { type OtaHostedScore, opScore } from '../bot/history';
import { lastSentSince } from '../bot/last-sent-since';
import { OtaCard, OtaOutlineButton, OtaPrimaryButton, OtaStat } from '../kit';
import { OtaMiniMap } from '../people/mini-map';
import { distanceFigure } from '../people/placed-people';
import { OtaShareButton } from '../share/share-button';
import { completeCard } from '../share/share-cards';
import { useShareLabels } from '../share/share-labels';
import { useOtaStyles } from '../use-ota-styles';
import type { OtaTab } from '../use-ota-tab';
import type { OwnOp } from './use-own-op';

interface WrapUpViewProps {
  readonly tab: OtaTab;
  readonly op: OwnOp;
}

/** How the user's op went. */
export function WrapUpView({ tab, op }: WrapUpViewProps) {
  const ota = useOtaStyles();
  const { type } = useTheme();
  const t = useT();
  const units = useUnits();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // Set by touches on the map. The page doesn't scroll meanwhile, as it would otherwise compete
  // with the map for the same drag.
  const [isMapHeld, setMapHeld] = useState(false);
  const { manifest, messages } = tab.bot;
  const { session, counted, confirmed, siteOnly, distance } = op;
  const score = opScore(messages, session.endedAt);
  // A score that isn't final counts as none, so interim numbers don't pass for the result.
  const summary = score?.final ? score : null;
  // Of an op that nobody has ended the bot won't tell any more.
  const isComplete = summary !== null || session.endedBy === null;

  function close() {
    // The start time tells which op was put aside; a plain flag would cover the next op too. The
    // page changes without waiting for the config to be written.
    detached('ota.wrapUpDismissed', updateConfig({ otaWrapUpDismissed: session.startedAt }));
    tab.choose('idle');
  }

  // Without a summary the map counts come from the op: with 5 counted, 3 confirmed and 2 in
  // siteOnly, it gets 3 worked and 5 - 3 + 2 = 4 waiting. A 0 in the summary stays 0, since ??
  // replaces null and undefined only. The role "called" is changed on copies, so op.placed stays
  // as it was.
  return (
    <ScrollView scrollEnabled={!isMapHeld} style={ota.screen} contentContainerStyle={ota.page}>
      <Text style={type.hero}>{t(isComplete ? 'ota.end.complete' : 'ota.end.ending')}</Text>
      {session.endedBy !== 'bot' && (
        <SendStatus
          message={lastSentSince(messages, 'DONE', session.startedAt)}
          label="DONE"
          keepMs={Number.POSITIVE_INFINITY}
          thread={messages}
          silenceHint={manifest.silenceHint}
        />
      )}
      {!isComplete && <Text style={ota.body}>{t('ota.end.waiting')}</Text>}
      <Figures summary={summary} contacts={counted} />
      {distance && (
        <Text style={ota.body}>
          {t('ota.end.distance', { count: distance.counted, distance: units.distance(distance.km, { whole: true }) })}
        </Text>
      )}
      <OtaMiniMap
        points={op.placed.map((person) => (person.role === 'called' ? { ...person, role: 'chasing' } : person))}
        onOpen={op.openMap}
        onTouchActive={setMapHeld}
        counts={{
          worked: summary?.qsos ?? confirmed,
          waiting: summary?.unanswered ?? counted - confirmed + siteOnly.length,
          waitingLabel: 'unanswered',
        }}
      />
      {summary?.url != null && <OpLink url={summary.url} />}
      <Share op={op} summary={summary} />
      <OtaPrimaryButton label={t('common.done')} onPress={close} />
    </ScrollView>
  );
}

function Figures({ summary, contacts }: { readonly summary: OtaHostedScore | null; readonly contacts: number }) {
  const ota = useOtaStyles();
  const t = useT();
  const figures = [
    { label: t('ota.end.qsos'), value: summary?.qsos },
    { label: t('ota.end.points'), value: summary?.points },
    { label: t('ota.end.unanswered'), value: summary?.unanswered },
    { label: t('ota.end.contacts'), value: contacts },
  ];
  return (
    <OtaCard>
      <View style={ota.statsRow}>
        {figures.map(({ label, value }) => (
          <OtaStat key={label} size="large" label={label} value={value ?? '—'} style={ota.statsCell} />
        ))}
      </View>
    </OtaCard>
  );
}

function OpLink({ url }: { readonly url: string }) {
  // A url without a scheme gets https. The label goes the other way and loses its scheme. Only the
  // label is upper-cased, because the path of an address may depend on its case.
  const address = /^http/i.test(url) ? url : `https://${url}`;
  return (
    <OtaOutlineButton
      label={url.replace(/^https?:\/\//i, '').toUpperCase()}
      onPress={() => void openExternal(withReferral(address))}
    />
  );
}

function Share({
  op: { session, counted, distance },
  summary,
}: {
  readonly op: OwnOp;
  readonly summary: OtaHostedScore | null;
}) {
  const t = useT();
  const { system } = useUnits();
  const callsign = useEngineValue(({ config }) => config.callsign);
  // Without a distance there is nothing to convert, and the card gets the missing value as it is.
  const figure = distance && distanceFigure(distance.km, system);
  const card = completeCard(
    {
      callsign,
      comment: session.comment,
      place: null,
      qsos: summary?.qsos ?? null,
      points: summary?.points ?? null,
      unanswered: summary?.unanswered ?? null,
      contacts: counted,
      distance: figure && { value: figure.value, label: t(figure.unit === 'km' ? 'ota.end.km' : 'ota.end.miles') },
    },
    useShareLabels(),
  );
  return <OtaShareButton card={card} note={t('ota.share.completeNote')} />;
}
