/*
 * Shows how a HOST request is doing and, when the bot wants a position first, offers to send one.
 * `HostRequestStatus` boils the session, the radio reach and the relay down to a few values, from
 * which title, edge and body are each picked in a fixed order of precedence. `Detail` words the
 * cases without a rejection or a relay, while `PositionReport` and `Sent` follow the position
 * report from the button press to its being heard.
 */
import { Text, View } from 'react-native';
import { formatCallsign } from '../../../core';
import { useEngineValue, usePacketsValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { InfoTip, makeStyles } from '../../../ui';
import { HolderLine, ToneText } from '../../cloud/remote-station/holder-line';
import type { TonedText } from '../../cloud/remote-station/holder-words';
import { type Relay, useRelay } from '../../cloud/remote-station/use-relay';
import { SendStatus } from '../../delivery/send-status';
import { type RfReach, rfReach } from '../../services/sent-commands';
import { describePositionBeaconProblem, positionBeaconProblem, positionProof } from '../bot/position-proof';
import type { OtaSession } from '../bot/session';
import { OtaCard, OtaPrimaryButton } from '../kit';
import { useOtaStyles } from '../use-ota-styles';
import type { OtaTab } from '../use-ota-tab';
import type { HostBeacon } from './use-host-beacon';

interface HostRequestStatusProps {
  readonly tab: OtaTab;
  readonly session: OtaSession;
  readonly beacon: HostBeacon;
  readonly radioHolder: string | null;
}

/** What has become of a HOST that hasn't put the station on the air yet. */
export function HostRequestStatus({ tab, session, beacon, radioHolder }: HostRequestStatusProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { manifest, messages } = tab.bot;
  const { status, host, rejection } = session;
  // Reach, relay and giving up count only while the request is pending. In the other states they
  // are null or false and can't cover the bot's verdict.
  const isPending = status === 'pending';
  const reach = isPending ? rfReach(host, tab.now) : null;
  const gaveUp = isPending && host?.state === 'failed';
  // Called on every render, with null when nothing is pending, because a hook can't be skipped.
  const relay = useRelay(isPending ? host : null);
  const isProblem = status === 'rejected' || gaveUp || reach?.kind === 'silent';

  // The first match wins. The bot's verdicts come before the relay and the relay before a failure
  // of the message, so a failed HOST that has a relay shows the relay's label.
  function title(): string {
    if (status === 'rejected') return t('ota.host.rejected');
    if (status === 'position-needed') return t('ota.host.positionNeeded');
    if (relay) return relay.label;
    if (gaveUp) return t('ota.host.gaveUp');
    return t(reach?.kind === 'silent' ? 'ota.host.silent' : 'ota.host.waiting');
  }

  // A bad relay outranks a repeat, and a repeat outranks the other problems: a HOST that was given
  // up but had been repeated gets the edge for repeated. Without any of these the result is false,
  // which React Native ignores as a style.
  function edge() {
    if (relay?.tone === 'bad') return styles.problem;
    return reach?.kind === 'repeated' ? styles.repeated : isProblem && styles.problem;
  }

  return (
    <OtaCard style={edge()}>
      <Text role="heading" aria-level={2} style={ota.title}>
        {title()}
      </Text>
      {rejection !== null ? (
        <View style={ota.said}>
          <Text style={ota.body}>{rejection}</Text>
        </View>
      ) : relay ? (
        <RelayDetail relay={relay} />
      ) : (
        <Detail tab={tab} session={session} reach={reach} gaveUp={gaveUp} radioHolder={radioHolder} />
      )}
      {status === 'position-needed' && <PositionReport session={session} beacon={beacon} />}
      {beacon.problem !== null && <Text style={ota.problem}>{beacon.problem}</Text>}
      <SendStatus
        message={host}
        label="HOST"
        keepMs={Number.POSITIVE_INFINITY}
        thread={messages}
        silenceHint={manifest.silenceHint}
      />
    </OtaCard>
  );
}

/** The other device is to send HOST: why it doesn't yet, or how it is doing. */
function RelayDetail({ relay: { line, tone } }: { readonly relay: Relay }) {
  const ota = useOtaStyles();
  // A relay without a line of its own leaves the words to `HolderLine`.
  return line === null ? <HolderLine /> : <ToneText said={{ text: line, tone }} style={ota.meta} />;
}

interface DetailProps {
  readonly tab: OtaTab;
  readonly session: OtaSession;
  readonly reach: RfReach | null;
  readonly gaveUp: boolean;
  readonly radioHolder: string | null;
}

function Detail({ tab: { now }, session, reach, gaveUp, radioHolder }: DetailProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Counted from the start of the session. The silent case below counts from `reach.sentAt`
  // instead.
  const age = relativeAgePhrase(session.startedAt, now);

  // Giving up is tested before silence, so a HOST that is both gets one text, with the silence
  // added through `reach`. The radio holder is named only if there is neither silence nor a repeat
  // to tell of.
  function words(): string {
    if (session.status === 'position-needed') return t('ota.host.positionNeeded.detail');
    if (gaveUp) {
      const alsoSilent = reach?.kind === 'silent' ? t('ota.host.gaveUp.alsoSilent') : '';
      return t('ota.host.gaveUp.detail', { age, attempts: session.host?.attempts ?? 0, reach: alsoSilent });
    }
    if (reach?.kind === 'silent') return t('ota.host.silent.detail', { age: relativeAgePhrase(reach.sentAt, now) });
    if (reach?.kind === 'repeated') return t('ota.host.repeated.detail');
    if (radioHolder !== null) return t('ota.host.sent.detail.via', { age, holder: radioHolder });
    return t('ota.host.sent.detail', { age });
  }

  // The tip about silence is dropped after giving up, since the silence is then only part of the
  // sentence.
  return (
    <View style={styles.line}>
      <Text style={[ota.meta, styles.shrinks]}>{words()}</Text>
      {!gaveUp && reach?.kind === 'silent' && (
        <InfoTip label={t('ota.host.silent')} placement="ota.host.silent">
          {t('ota.host.silent.why')}
        </InfoTip>
      )}
    </View>
  );
}

/** The bot starts the op only once an igate has heard where the station is. */
function PositionReport({ session, beacon }: Pick<HostRequestStatusProps, 'session' | 'beacon'>) {
  const ota = useOtaStyles();
  const t = useT();
  const callsign = useEngineValue(({ identity }) => formatCallsign(identity));
  // Null when no other device holds the radio. Otherwise the button's first label speaks of asking
  // the holder, and a line above it names the holder.
  const holder = useEngineValue((engine) => engine.leaseHolder);
  const beacons = useEngineValue(({ config }) => config.beacons);
  // Null when there is nothing to object to. The text only warns: the button stays usable and is
  // disabled just while a report is being sent.
  const unfit = describePositionBeaconProblem(positionBeaconProblem(beacons, callsign), callsign);

  // Sending is tested before having sent, so pressing the button a second time shows the progress
  // and not the offer to repeat. The holder matters only before the first report.
  function label(): string {
    if (beacon.isSending) return t('ota.host.beaconSending');
    if (beacon.sentBy) return t('ota.host.beaconAgain');
    return holder === null ? t('ota.host.beaconSend') : t('ota.host.beaconAsk', { holder });
  }

  return (
    <>
      {holder !== null && <Text style={ota.meta}>{t('ota.host.beaconViaHolder', { holder })}</Text>}
      {unfit !== null && <Text style={ota.problem}>{unfit}</Text>}
      <OtaPrimaryButton size="small" label={label()} disabled={beacon.isSending} onPress={beacon.send} />
      {beacon.sentBy && (
        <Sent session={session} callsign={callsign} answer={beacon.sentBy === 'holder' ? beacon.answer : null} />
      )}
    </>
  );
}

interface SentProps {
  readonly session: OtaSession;
  readonly callsign: string;
  /** Of the device that was asked to send the report. */
  readonly answer: TonedText | null;
}

function Sent({ session, callsign, answer }: SentProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Looked up in the engine's packets and not stored here, so the words can go from unrepeated to
  // heard or repeated without another press.
  const proof = usePacketsValue(({ packets }) => positionProof(packets, callsign, session.startedAt));
  // What the asked device says comes before any proof. `PositionReport` passes null when this
  // device sent the report itself, and then the proof alone decides.
  if (answer) return <ToneText said={answer} style={ota.meta} />;
  if (proof) {
    return (
      <Text style={ota.meta}>
        {t(proof.repeated ? 'ota.host.beaconRepeated' : 'ota.host.beaconHeard', { callsign })}
      </Text>
    );
  }
  return (
    <View style={styles.line}>
      <Text style={[ota.meta, styles.shrinks]}>{t('ota.host.beaconUnrepeated', { callsign })}</Text>
      <InfoTip label={t('ota.info.more')} placement="ota.host.beaconUnrepeated">
        {t('ota.host.beaconUnrepeated.why')}
      </InfoTip>
    </View>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  shrinks: { flexShrink: 1 },
  problem: { borderWidth: 1.5, borderColor: stateColors.failed },
  repeated: { borderWidth: 1.5, borderColor: stateColors.repeated },
}));
