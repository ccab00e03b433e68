/*
 * Shows one host's page, from the route's callsign to the sections below the header. The screen
 * needs the bot's manifest first: without it there is only a header and a notice. With it, the
 * page calls the host hook once and hands the resulting object down, so the sections draw on one
 * reading of the thread, the site and the clock. What the user does goes back through the bot's
 * command runner, and the outcome returns by way of the message thread rather than local state.
 * Only the blast text and whether its sheet is open are kept here.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useState } from 'react';
import { KeyboardAvoidingView, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { conversationRoute } from '../../../messaging/thread-routes';
import {
  BackButton,
  Callsign,
  goBack,
  IconMessages,
  InfoTip,
  makeStyles,
  routeParam,
  SymbolGlyph,
  useShared,
  useTheme,
  useWordsRoom,
} from '../../../ui';
import { SendStatus } from '../../delivery/send-status';
import { PageConnectionStatus } from '../../radio/connection-status';
import type { ServiceManifest } from '../../services/manifest';
import { readBotLine } from '../bot/bot-replies';
import { sameStation } from '../bot/calls';
import { useOtaManifest } from '../bot/use-ota-bot';
import { BlastList } from '../hosting/blast-list';
import { BlastSheet } from '../hosting/blast-sheet';
import { PositionBar, PositionCard } from '../hosting/position-card';
import { OtaOutlineButton } from '../kit';
import { useKnownNames } from '../texts/use-fill-values';
import { useOtaStyles } from '../use-ota-styles';
import { CallSection } from './call-section';
import { ChaseCard, WorkedBefore } from './chase-card';
import { HostAbout } from './host-about';
import { HostLog } from './host-log';
import { type Host, useHost } from './use-host';

/** One host on the air: what is known of them, and the user's chase. */
export function OtaHostScreen() {
  // Upper case from here on, so that a link typed in lower case finds the same host and gives the
  // same key below.
  const callsign = routeParam(useLocalSearchParams().callsign).toUpperCase();
  const manifest = useOtaManifest();
  const t = useT();
  const ota = useOtaStyles();
  // The key remounts the page when the route changes to another callsign. Without it a
  // half-written blast or an open sheet would carry over to the next host.
  if (manifest) return <HostPage key={callsign} callsign={callsign} manifest={manifest} />;
  return (
    <Frame callsign={callsign}>
      <Text style={[ota.page, ota.meta]}>{t('ota.manifestMissing')}</Text>
    </Frame>
  );
}

interface HostPageProps {
  readonly callsign: string;
  readonly manifest: ServiceManifest;
}

/**
 * Needs a manifest, which is why it is split from the screen: the hooks that depend on one can
 * then run unconditionally.
 */
function HostPage({ callsign, manifest }: HostPageProps) {
  const ota = useOtaStyles();
  const t = useT();
  const host = useHost(callsign, manifest);
  const { chase, facts, talk, station } = host;
  const name = useKnownNames()(callsign);
  // Parts that are not known come out as null, false or undefined and are filtered out before
  // joining, so no stray separator is left. With no name and a live op 3, the line holds just the
  // op number and, unless the host is off the air, the words for being on it.
  const about = [
    name,
    facts.live && t('ota.chase.opNumber', { n: facts.live.opNumber }),
    isOffTheAir(host) ? null : t('ota.chase.onTheAir'),
  ];
  // The position bar sits outside the scroll view but inside the keyboard-avoiding one, so it
  // stays in view while the page scrolls and moves up with the keyboard. Handled taps persist, so
  // a button pressed while the keyboard is up acts on the first tap.
  return (
    <Frame
      callsign={callsign}
      about={about.filter(Boolean).join(' · ')}
      symbol={station?.symbol && <SymbolGlyph {...station.symbol} size={26} />}
    >
      <KeyboardAvoidingView behavior="padding" style={ota.screen}>
        <ScrollView style={ota.screen} contentContainerStyle={ota.page} keyboardShouldPersistTaps="handled">
          <HostAbout host={host} />
          {chase.status === 'idle' ? <WorkedBefore host={host} /> : <ChaseCard host={host} />}
          <CallSection host={host} />
          <Actions host={host} />
          <HostLog host={host} />
          <BlastList label={t('otaHost.blasts')} blasts={talk.blasts} />
          <PositionCard host={host} />
          <SiteHistory host={host} />
        </ScrollView>
        <PositionBar host={host} />
      </KeyboardAvoidingView>
    </Frame>
  );
}

/**
 * Looks for evidence that the op is over, and one sign is enough: the bot's info reply, the site's
 * page of the op, or a refused call. With none of them the answer is false, so a host of whom
 * nothing is known yet is headed as on the air.
 */
function isOffTheAir({ talk, chase, facts }: Host): boolean {
  if (talk.botInfo?.info.notHosting || facts.page?.status === 'ended') return true;
  // A call can be refused for other reasons, so the refusal's own words are read before it counts
  // as a sign that the host has left.
  return chase.status === 'refused' && readBotLine(chase.refusalText ?? '').kind === 'not-on-air';
}

interface FrameProps {
  readonly callsign: string;
  readonly about?: string;
  readonly symbol?: React.ReactNode;
  readonly children: React.ReactNode;
}

/**
 * Shared by the page and the notice for a missing manifest, so the way back and the connection
 * status are there in both cases.
 */
function Frame({ callsign, about, symbol, children }: FrameProps) {
  const shared = useShared();
  const { type } = useTheme();
  const insets = useSafeAreaInsets();
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      <View style={shared.pageHeader}>
        <BackButton onPress={goBack} />
        <View role="heading" aria-level={1} aria-label={callsign} style={useWordsRoom(70)}>
          <Callsign value={callsign} size={22} link />
          {about ? (
            <Text numberOfLines={1} style={type.caption}>
              {about}
            </Text>
          ) : null}
        </View>
        {symbol}
        <PageConnectionStatus />
      </View>
      {children}
    </View>
  );
}

/** A word to everybody on the op, and one past the bot. */
function Actions({ host }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const router = useRouter();
  // The route to the conversation depends on this setting as well as on the callsign.
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  const [isOpen, setOpen] = useState(false);
  // Kept outside the sheet, so closing the sheet does not lose what was written.
  const [text, setText] = useState('');
  const { callsign, bot, talk, chase } = host;
  const { commands, manifest, messages } = bot;
  // The preview and the command are both made from these values, so what the sheet shows is the
  // trimmed text that goes out.
  const values = { callsign, message: text.trim() };
  // Only a blast under way disables the button; another command that keeps the runner busy does
  // not.
  const isSending = commands.busy === 'blast';

  // Closes the sheet before sending, so progress shows on the page. The text is cleared only when
  // the command reports success; after a failure it is still there when the sheet is opened again.
  async function blast(): Promise<void> {
    setOpen(false);
    if (await commands.runCommand('blast', 'blast', values)) setText('');
  }

  // Read from the conversation, so it appears when the bot's answer is in the thread, which may be
  // well after the command was sent.
  const { blastResult } = talk;
  return (
    <View style={styles.actions}>
      <View style={[styles.row, styles.wraps]}>
        {(chase.status === 'pending-host' || chase.status === 'worked') && (
          <OtaOutlineButton
            label={isSending ? t('ota.blast.sending') : t('ota.op.blast')}
            disabled={isSending}
            onPress={() => setOpen(true)}
          />
        )}
        <View style={[styles.row, styles.grows]}>
          <OtaOutlineButton
            label={t('otaHost.messageButton', { callsign })}
            icon={<IconMessages size={15} color={colors.text} />}
            style={styles.grows}
            onPress={() => router.push(conversationRoute(callsign, groupSsids))}
          />
          <InfoTip label={t('otaHost.direct.label')} placement="ota-host-direct">
            {t('otaHost.direct.detail')}
          </InfoTip>
        </View>
      </View>
      <SendStatus message={talk.lastBlast} label="BLAST" thread={messages} />
      {blastResult?.kind === 'sent' && (
        <Text style={ota.meta}>{t('ota.blast.sent', { count: blastResult.stations })}</Text>
      )}
      {blastResult?.kind === 'refused' && (
        <Text style={ota.problem}>{t('ota.blast.refused', { reason: blastResult.text })}</Text>
      )}
      <BlastSheet
        visible={isOpen}
        onClose={() => setOpen(false)}
        title={t('otaHost.blast.title', { callsign })}
        detail={t('otaHost.blast.detail', { callsign })}
        value={text}
        onChangeText={setText}
        addressee={manifest.callsign}
        preview={commands.textOf('blast', values)}
        onSend={() => void blast()}
      />
    </View>
  );
}

/** What the site knows of the host's earlier ops, and of the user on them. */
function SiteHistory({ host: { site, own, now } }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const t = useT();
  // Without a profile from the site there is nothing to tell, and the section takes no room.
  if (!site.profile) return null;
  const { hostedOps, points, recentQsos } = site.profile.page;
  // Compared with sameStation rather than as plain strings, because the user's own callsign here
  // carries an SSID.
  const shared = recentQsos.filter(({ callsign }) => sameStation(callsign, own));
  // A contact without a time counts as 0, so it cannot be the latest: times of null and 500 give
  // 500. With no shared contacts the maximum is negative infinity, which fails the test below just
  // as 0 does.
  const last = Math.max(...shared.map(({ at }) => at ?? 0));
  // The count takes in contacts without a time, while the age is that of the latest one with a
  // time. If none has a time, the wording leaves the age out.
  const named =
    last > 0
      ? t('otaHost.site.history', { count: shared.length, age: relativeAgePhrase(last, now) })
      : t('otaHost.site.historyNoTime', { count: shared.length });
  // The host's figures need both numbers, and zero counts as known, so a host with 0 points is
  // still described. The shared contacts are left out when there are none.
  const parts = [
    hostedOps !== null && points !== null && t('otaHost.site.host', { ops: hostedOps, points }),
    shared.length > 0 && named,
  ].filter(Boolean);
  return parts.length === 0 ? null : <Text style={ota.meta}>{parts.join(' · ')}</Text>;
}

/**
 * The button for the direct message grows to fill its row, and the outer row wraps when the blast
 * button leaves too little room.
 */
const useStyles = makeStyles(() => ({
  actions: { gap: 4 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  wraps: { flexWrap: 'wrap' },
  grows: { flexGrow: 1 },
}));
