/*
 * Builds the page on which the user writes a comment and asks the bot to start an op. The caller's
 * `request` holds the comment, the surplus length and the send action, and the form reads and
 * changes it there. Once a session exists that may still start, `HostRequestStatus` follows it
 * below the button. `AlreadyOnAir` sends a separate INFO question and reads the answer out of the
 * same messages, while `RadioNote` tells when HOST goes by way of another device or can't go at
 * all.
 */
import { KeyboardAvoidingView, ScrollView, Text, TextInput, View } from 'react-native';
import { formatCallsign } from '../../../core';
import { useEngineValue } from '../../../engine/use-engine';
import { ON_THE_AIR_SITE } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  FieldHeading,
  IconChevron,
  InfoTip,
  makeStyles,
  openExternal,
  ProblemText,
  Touchable,
  useTheme,
} from '../../../ui';
import { HolderLine } from '../../cloud/remote-station/holder-line';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { lastSent } from '../../services/sent-commands';
import { withReferral } from '../../support/external-lookups';
import { deriveHostingCheck, LONGEST_OP_MS, mayStillStart, type OtaHostingCheck } from '../bot/session';
import { OtaCard, OtaPrimaryButton } from '../kit';
import { OTA_MESSAGE_LIMIT } from '../texts/saved-messages';
import { useOtaStyles } from '../use-ota-styles';
import type { OtaTab } from '../use-ota-tab';
import { HostRequestStatus } from './host-request-status';
import type { HostBeacon } from './use-host-beacon';
import type { HostRequest } from './use-host-request';

interface HostSetupViewProps {
  readonly tab: OtaTab;
  readonly request: HostRequest;
  /**
   * Not used by the form itself, only handed on to `HostRequestStatus`.
   */
  readonly beacon: HostBeacon;
}

/** Puts the station on the air as a host, and follows the request until the bot has started the op. */
export function HostSetupView({ tab, request, beacon }: HostSetupViewProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // A callsign of nothing but spaces counts as missing: the warning appears and the host button is
  // disabled.
  const hasCallsign = useEngineValue(({ config }) => config.callsign.trim() !== '');
  const { manifest, commands } = tab.bot;
  // An `over` above 0 shows the error with that number and blocks the button, so the input's
  // `maxLength` isn't the only check on the length.
  const { comment, location, over, isSending, canHost } = request;
  // Adds a hint to the note under the preview, but only while the comment is blank.
  const addComment = comment.trim() === '' ? t('ota.host.commandNote.addComment') : '';
  // The status card needs both a session and `mayStillStart`. A session that can no longer become
  // an op therefore leaves just the form, ready for another try.
  return (
    <KeyboardAvoidingView behavior="padding" style={ota.screen}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={ota.page}>
        <Text style={type.hero}>{t('ota.host.hero')}</Text>
        <View style={styles.line}>
          <Text style={[ota.body, styles.shrinks]}>{t('ota.host.pitch')}</Text>
          <InfoTip label={t('ota.host.howItWorks')} placement="ota.host.rules">
            {[t('ota.host.timing'), t('ota.host.rfRule')].join('\n\n')}
          </InfoTip>
        </View>
        <View>
          <FieldHeading
            label={t('ota.host.comment')}
            info={{ text: t('ota.host.comment.note'), placement: 'ota.host.comment' }}
          />
          <TextInput
            value={comment}
            onChangeText={request.setComment}
            maxLength={OTA_MESSAGE_LIMIT.host}
            placeholder={t('ota.host.comment.placeholder')}
            aria-label={t('ota.host.comment')}
            style={ota.input}
          />
          {over > 0 && <Text style={ota.problem}>{t('ota.fillIn.tooLong', { over })}</Text>}
        </View>
        <Handbook />
        {!hasCallsign && <Text style={ota.problem}>{t('ota.host.noCallsign')}</Text>}
        <AlreadyOnAir tab={tab} />
        <ProblemText text={commands.problem} />
        <RadioNote request={request} />
        <OtaPrimaryButton
          label={t(isSending ? 'ota.host.sending' : 'ota.home.host')}
          disabled={isSending || !hasCallsign || !canHost || over > 0}
          onPress={request.onHost}
        />
        {tab.session && mayStillStart(tab.session, tab.now) && (
          <HostRequestStatus tab={tab} session={tab.session} beacon={beacon} radioHolder={request.radioHolder} />
        )}
        <CommandPreview
          addressee={manifest.callsign}
          text={commands.textOf('host', { location })}
          note={t('ota.host.commandNote', { addComment })}
        />
        <Touchable role="button" scaleTo={1} onPress={() => tab.choose('chasing')} style={styles.link}>
          <Text style={ota.link}>{t('ota.host.chaseInstead')}</Text>
          <IconChevron size={13} />
        </Touchable>
      </ScrollView>
    </KeyboardAvoidingView>
  );
}

function Handbook() {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // A build without a site address has nothing to link to, so the link is left out.
  if (ON_THE_AIR_SITE === '') return null;
  // One trailing slash is removed first, so `site` and `site/` both give
  // `site/handbook/introduction`.
  const address = `${ON_THE_AIR_SITE.replace(/\/$/, '')}/handbook/introduction`;
  return (
    <Touchable role="link" scaleTo={1} onPress={() => void openExternal(withReferral(address))} style={styles.link}>
      <Text style={ota.link}>{t('ota.host.handbook')}</Text>
      <IconChevron size={13} />
    </Touchable>
  );
}

/**
 * The key under which the question runs. `commands.busy` is compared with it to tell this question
 * from other commands, so both places must use the same value.
 */
const ASKING = 'am-i-hosting';
/**
 * Five minutes, handed to `SendStatus` as the time to keep a success.
 */
const ANSWERED_KEEP_MS = 300_000;

/** Asks the bot whether an op of this station is running, which another device may have started. */
function AlreadyOnAir({ tab: { bot, now } }: Pick<HostSetupViewProps, 'tab'>) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // The check is made with `call`, while the question itself carries the formatted callsign.
  const ownCall = useEngineValue(({ identity }) => identity.call);
  const callsign = useEngineValue(({ identity }) => formatCallsign(identity));
  const { manifest, messages, commands } = bot;
  // Anything older than the longest possible op can't speak of one that is still running, so it is
  // dropped before the check.
  const recent = messages.filter(({ createdAt }) => createdAt >= now - LONGEST_OP_MS);
  const check = deriveHostingCheck(recent, ownCall);
  // Any running command blocks the question, not just this one. The title changes to asking only
  // if the running command is this question.
  const isBusy = commands.busy !== null;
  const title = t(commands.busy === ASKING ? 'ota.host.asking' : 'ota.host.alreadyOn');
  return (
    <>
      <View style={[ota.card, styles.ask, isBusy && ota.disabled]}>
        <Touchable
          role="button"
          disabled={isBusy}
          scaleTo={1}
          onPress={() => detached('ota.amIHosting', commands.runCommand(ASKING, 'info', { callsign }))}
          style={styles.askButton}
        >
          <Text style={ota.title}>{title}</Text>
          {check && <Text style={ota.meta}>{t(checkWords(check), { age: checkAge(check, now) })}</Text>}
        </Touchable>
        <InfoTip label={t('ota.host.alreadyOn')} placement="ota.host.alreadyOn">
          {t('ota.host.alreadyOn.idle')}
        </InfoTip>
        <IconChevron />
      </View>
      <CommandPreview
        addressee={manifest.callsign}
        text={commands.textOf('info', { callsign })}
        note={t('ota.host.infoNote')}
      />
      <SendStatus
        message={lastSent(messages, 'INFO')}
        label="INFO"
        successKeepMs={ANSWERED_KEEP_MS}
        thread={messages}
        silenceHint={manifest.silenceHint}
      />
    </>
  );
}

/**
 * `as const` keeps the translation keys as literal types. Under strict type checking a new kind
 * without an entry here is an error at the lookup.
 */
function checkWords({ kind }: OtaHostingCheck) {
  const words = {
    waiting: 'ota.host.alreadyOn.waiting',
    hosting: 'ota.host.alreadyOn.hosting',
    'not-hosting': 'ota.host.alreadyOn.notHosting',
  } as const;
  return words[kind];
}

/**
 * While waiting there is only the time of the question. Once there is an answer, the age is that
 * of `at`: answered ten minutes ago reads as ten minutes, however long ago the question was.
 */
function checkAge(check: OtaHostingCheck, now: number): string {
  return relativeAgePhrase(check.kind === 'waiting' ? check.askedAt : check.at, now);
}

/** HOST counts only when it goes out over RF. */
function RadioNote({ request: { radioHolder: holder, canHost } }: Pick<HostSetupViewProps, 'request'>) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Without a holder there are two cases: this device can host and no note is needed, or it can't
  // and the rule about RF is shown as a problem. With a holder the card below explains the detour,
  // whatever `canHost` says.
  if (holder === null) return canHost ? null : <Text style={ota.problem}>{t('ota.host.rfOnly')}</Text>;
  return (
    <OtaCard tone="quiet">
      <Text style={ota.title}>{t('ota.host.viaHolder.title')}</Text>
      <View style={styles.line}>
        <Text style={[ota.meta, styles.shrinks]}>{t('ota.host.viaHolder', { holder })}</Text>
        <InfoTip label={t('ota.host.viaHolder.title')} placement="ota.host.viaHolder">
          {t('ota.host.viaHolder.why', { holder })}
        </InfoTip>
      </View>
      <HolderLine />
    </OtaCard>
  );
}

/**
 * `flexShrink: 1` and `minWidth: 0` let long texts give way, so that the tips and icons beside
 * them aren't pushed out of the row.
 */
const useStyles = makeStyles(() => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  shrinks: { flexShrink: 1 },
  link: { flexDirection: 'row', alignItems: 'center', alignSelf: 'flex-start', gap: 4, minHeight: 32 },
  ask: { flexDirection: 'row', alignItems: 'center' },
  askButton: { flex: 1, minWidth: 0, gap: 2 },
}));
