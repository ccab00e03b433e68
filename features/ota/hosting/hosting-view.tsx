/*
 * Lays out the page of the user's running op: a head that stays in place, a scrolling body and the
 * sheet for a blast. The caller owns the op and the drafts in `desk`, and edits go back through
 * `change`. Kept here are only whether the sheet is open and whether the map is being touched.
 * `SentCommands` reads the bot's answers out of the messages, and `Blast` runs its command and
 * clears the draft only on success.
 */
import { useEffect, useState } from 'react';
import { KeyboardAvoidingView, ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { CloseButton, IconChevron, makeStyles, ProblemText, radius, Touchable, useUnits } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { blastOutcome } from '../bot/broadcasts';
import { lastSentSince } from '../bot/last-sent-since';
import { useChosenSource, useHosts } from '../chasing/use-hosts';
import { OtaCard } from '../kit';
import { OtaMiniMap } from '../people/mini-map';
import { AlsoFromBot, OpControls, OpSession } from '../record/op-session';
import { SourceCaption } from '../site/source-caption';
import { useKeyboardReveal } from '../texts/use-keyboard-reveal';
import { useOtaStyles } from '../use-ota-styles';
import type { OtaTab } from '../use-ota-tab';
import { BlastSheet } from './blast-sheet';
import type { ChangeDesk, OpDesk } from './op-desk';
import { OpHero } from './op-hero';
import { listContacts } from './own-op';
import { SettledSection, SiteOnlySection } from './settled-section';
import type { OwnOp } from './use-own-op';
import { WaitingSection } from './waiting-section';

interface HostingViewProps {
  readonly tab: OtaTab;
  readonly op: OwnOp;
  readonly desk: OpDesk;
  readonly change: ChangeDesk;
}

/**
 * Limits scroll events to about 31 a second (1000 / 32).
 */
const SCROLL_EVENT_MS = 32;

/** The user's own op while it is on the air. */
export function HostingView({ tab, op, desk, change }: HostingViewProps) {
  const ota = useOtaStyles();
  const { isKeyboardShown, scrollRef, onScroll, reveal } = useKeyboardReveal();
  const [isBlasting, setBlasting] = useState(false);
  // True while the map is being touched. The page doesn't scroll then, or it would move along with
  // a drag on the map.
  const [isMapHeld, setMapHeld] = useState(false);
  const { bot, now } = tab;
  // `confirmed` has to be a part of `counted`, because the map gets the difference as waiting: 8
  // counted and 5 confirmed make 3 waiting.
  const { session, counted, confirmed, siteOnly } = op;
  // Both lists come from one call. The waiting contacts stand above the map and the settled ones
  // below it.
  const { waiting, settled } = listContacts(session.contacts, session.blasts);
  // Arming END scrolls to the top, because its explanation may be out of sight. Disarming leaves
  // the page where it is.
  useEffect(() => {
    // What END means stands above the lists.
    if (desk.endArmed) scrollRef.current?.scrollTo({ y: 0, animated: true });
  }, [desk.endArmed, scrollRef]);
  // The head stands outside the `ScrollView`, so it stays visible while the lists scroll. It is
  // told to be small while the keyboard takes up room.
  return (
    <KeyboardAvoidingView behavior="padding" style={ota.screen}>
      <OpHero
        op={op}
        commands={bot.commands}
        now={now}
        small={isKeyboardShown}
        desk={desk}
        change={change}
        onBlast={() => setBlasting(true)}
      />
      <ScrollView
        ref={scrollRef}
        onScroll={onScroll}
        scrollEventThrottle={SCROLL_EVENT_MS}
        scrollEnabled={!isMapHeld}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={ota.page}
      >
        <AtMaxNotice op={op} />
        <SourceLine op={op} />
        <ChaseOthers tab={tab} />
        <SentCommands tab={tab} op={op} endArmed={desk.endArmed} />
        <WaitingSection tab={tab} op={op} waiting={waiting} desk={desk} change={change} onInputFocus={reveal} />
        <Distance op={op} />
        <OtaMiniMap
          points={op.placed}
          onOpen={op.openMap}
          onTouchActive={setMapHeld}
          counts={{ worked: confirmed, waiting: counted - confirmed, notRelayed: siteOnly.length }}
        />
        <SettledSection bot={bot} op={op} rows={settled} desk={desk} change={change} />
        <SiteOnlySection calls={siteOnly} />
        <OpSession session={session} />
        <AlsoFromBot lines={session.unreadBotLines} threadId={bot.threadId} />
        <OpControls bot={bot} />
      </ScrollView>
      <Blast tab={tab} text={desk.blast} change={change} visible={isBlasting} onClose={() => setBlasting(false)} />
    </KeyboardAvoidingView>
  );
}

/** The bot's own words about an op that can't be made longer, until the user has put them aside for this op. */
function AtMaxNotice({ op: { session, page } }: { readonly op: OwnOp }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Holds the start time of the op whose notice was closed, not a mere flag. A later op starts at
  // another time, so its notice shows again without any reset.
  const dismissed = useEngineValue(({ config }) => config.otaAtMaxDismissed);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const { atMax, atMaxReply, startedAt } = session;
  // The warning about a stale site page takes this place only when the notice isn't shown, so the
  // two never stand together.
  if (!atMax || dismissed === startedAt) {
    return page?.stale ? <Text style={ota.problem}>{t('ota.op.site.stale')}</Text> : null;
  }
  return (
    <OtaCard>
      <View style={styles.noticeHead}>
        <Text style={[ota.title, styles.takesRoom]}>{t('ota.op.atMax')}</Text>
        <CloseButton onPress={() => detached('ota.atMaxDismissed', updateConfig({ otaAtMaxDismissed: startedAt }))} />
      </View>
      {atMaxReply !== null && (
        <View style={ota.said}>
          <Text style={ota.body}>{atMaxReply}</Text>
        </View>
      )}
      <Text style={ota.meta}>{t('ota.op.atMax.detail')}</Text>
    </OtaCard>
  );
}

function SourceLine({ op: { fresh } }: { readonly op: OwnOp }) {
  const t = useT();
  const source = useChosenSource();
  // A null `fresh` passes through as a null age, and the captions below test for exactly that.
  const age = fresh && relativeAgePhrase(fresh.fetchedAt);
  // With the internet as source, no data yet means that it is still loading. With another source
  // the bot's word is enough, and the site's age is just added when known.
  if (source === 'internet') {
    return <SourceCaption text={age === null ? t('ota.chase.internet.loading') : t('ota.op.site', { age })} />;
  }
  return <SourceCaption text={age === null ? t('ota.op.source.botOnly') : t('ota.op.source.botWithSite', { age })} />;
}

function ChaseOthers({ tab }: { readonly tab: OtaTab }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // The badge with this number is left out at 0, but the way to the chasing page stays.
  const { uncalled } = useHosts(tab);
  return (
    <Touchable
      role="button"
      scaleTo={0.985}
      onPress={() => tab.choose('chasing')}
      style={({ pressed }) => [ota.card, styles.chase, pressed && ota.outlinePressed]}
    >
      <Text style={[ota.title, styles.takesRoom]}>{t('ota.chaseOthers')}</Text>
      {uncalled > 0 && (
        <View style={styles.uncalled}>
          <Text style={ota.link}>{t('ota.chaseOthers.uncalled', { count: uncalled })}</Text>
        </View>
      )}
      <IconChevron />
    </Touchable>
  );
}

/**
 * Three minutes for an answered STAY, TIME or BLAST. DONE has no such limit and is given an
 * endless time instead.
 */
const ANSWERED_KEEP_MS = 180_000;

/** What has become of the commands about the op. */
function SentCommands({ tab, op, endArmed }: { readonly tab: OtaTab; readonly op: OwnOp; readonly endArmed: boolean }) {
  const ota = useOtaStyles();
  const t = useT();
  const { manifest, messages, commands } = tab.bot;
  // The start of the op is the lower bound, so that a STAY or DONE from an earlier op isn't
  // reported as belonging to this one.
  const since = (word: string) => lastSentSince(messages, word, op.session.startedAt);
  const common = { thread: messages, silenceHint: manifest.silenceHint };
  const blast = since('BLAST');
  // Without a blast there is no outcome, and neither of the two result lines appears. The same
  // goes for an outcome that is neither sent nor refused.
  const outcome = blast && blastOutcome(messages, blast);
  // STAY is left out once the op is at its maximum, where `AtMaxNotice` already brings the bot's
  // reply. The command that END would send is previewed only while END is armed.
  return (
    <>
      {!op.session.atMax && (
        <SendStatus {...common} message={since('STAY')} label="STAY" successKeepMs={ANSWERED_KEEP_MS} />
      )}
      <SendStatus {...common} message={since('TIME')} label="TIME" successKeepMs={ANSWERED_KEEP_MS} />
      <SendStatus {...common} message={blast} label="BLAST" successKeepMs={ANSWERED_KEEP_MS} />
      {outcome?.kind === 'sent' && <Text style={ota.meta}>{t('ota.blast.sent', { count: outcome.stations })}</Text>}
      {outcome?.kind === 'refused' && (
        <Text style={ota.problem}>{t('ota.blast.refused', { reason: outcome.text })}</Text>
      )}
      <SendStatus {...common} message={since('DONE')} label="DONE" keepMs={Number.POSITIVE_INFINITY} />
      {endArmed && (
        <>
          <Text role="alert" style={ota.body}>
            {t('ota.end.confirmNote')}
          </Text>
          <CommandPreview addressee={manifest.callsign} text={commands.textOf('done')} />
        </>
      )}
      <ProblemText text={commands.problem} />
    </>
  );
}

function Distance({ op: { distance } }: { readonly op: OwnOp }) {
  const ota = useOtaStyles();
  const t = useT();
  const units = useUnits();
  // Until there is a distance, the whole line is missing instead of showing a zero.
  if (!distance) return null;
  const { km, counted: count } = distance;
  return (
    <Text style={ota.body}>{t('ota.op.distanceSoFar', { count, distance: units.distance(km, { whole: true }) })}</Text>
  );
}

interface BlastProps {
  readonly tab: OtaTab;
  /**
   * The draft as typed. It lives with the caller, so closing the sheet doesn't lose it.
   */
  readonly text: string;
  readonly change: ChangeDesk;
  readonly visible: boolean;
  readonly onClose: () => void;
}

function Blast({ tab: { bot }, text, change, visible, onClose }: BlastProps) {
  const t = useT();
  const { manifest, commands } = bot;
  // Preview and command share the trimmed text, so what is shown is what is sent: `' hello '` goes
  // out as `hello`. The input keeps the raw text, otherwise a space could never be typed at the
  // end.
  const message = text.trim();

  // The sheet closes before the command runs, so the user sees the page and its send status
  // meanwhile. The draft is emptied only if the command reports success; after a failure the text
  // is still there when the sheet is opened again.
  async function send() {
    onClose();
    // Without a callsign the bot takes it for the op that the station hosts.
    if (await commands.runCommand('blast', 'blast', { message })) change({ blast: '' });
  }

  // `onSend` doesn't wait for a result, so the promise of `send` is handed to `detached` under a
  // name.
  return (
    <BlastSheet
      visible={visible}
      onClose={onClose}
      title={t('ota.blast.title')}
      detail={t('ota.blast.detail')}
      value={text}
      onChangeText={(blast) => change({ blast })}
      addressee={manifest.callsign}
      preview={commands.textOf('blast', { message })}
      onSend={() => detached('ota.blast', send())}
    />
  );
}

const useStyles = makeStyles(({ colors }) => ({
  noticeHead: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  takesRoom: { flex: 1, minWidth: 0 },
  chase: { flexDirection: 'row', alignItems: 'center' },
  uncalled: {
    paddingHorizontal: 10,
    paddingVertical: 4,
    borderRadius: radius.pill,
    backgroundColor: colors.brand100,
  },
}));
