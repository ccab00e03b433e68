/*
 * Builds the card that tells how a hosting request stands: a title, a detail line or the rejection
 * text, and the send status of the message. HostRequestStatus works out reach and gaveUp once and
 * hands them to Detail, so that title and detail judge the same facts. If a position is needed,
 * PositionReport adds a beacon button, and after a send without a problem Sent looks in the
 * packets for proof of it. No state is held here: session and beacon come from the caller, packets
 * and lease holder from the engine.
 */
import { Text, View } from 'react-native';
import { formatCallsign } from '../../core';
import { useEngineValue, usePacketsValue } from '../../engine/use-engine';
import { relativeAgePhrase } from '../../foundation/format-time';
import { useT } from '../../foundation/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import { InfoTip, makeStyles } from '../../ui';
import { SendStatus } from '../messages/send-status';
import { type RfReach, rfReach } from '../services/sent-commands';
import { OtaCard, OtaPrimaryButton } from './kit';
import { describePositionBeaconProblem, positionBeaconProblem, positionProof } from './position-proof';
import type { OtaSession } from './session';
import type { HostBeacon } from './use-host-beacon';
import { useOtaStyles } from './use-ota-styles';
import type { OtaTab } from './use-ota-tab';

interface HostRequestStatusProps {
  readonly tab: OtaTab;
  readonly session: OtaSession;
  readonly beacon: HostBeacon;
  /**
   * Null if no holder is to be named. It serves the detail line alone; PositionReport reads the
   * lease holder from the engine itself.
   */
  readonly radioHolder: string | null;
}

/** What has become of a HOST that hasn't put the station on the air yet. */
export function HostRequestStatus({ tab, session, beacon, radioHolder }: HostRequestStatusProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { manifest, messages } = tab.bot;
  const { status, host, rejection } = session;
  const isPending = status === 'pending';
  // Null for any status but 'pending', which keeps the silent and repeated looks away from a
  // rejected request or one that waits for a position. It is worked out against tab.now, so it can
  // change as time passes without a new message.
  const reach = isPending ? rfReach(host, tab.now) : null;
  // A pending session may have no host message; the comparison is then false and the request
  // counts as waiting.
  const gaveUp = isPending && host?.state === 'failed';
  const isProblem = status === 'rejected' || gaveUp || reach?.kind === 'silent';

  // The order matters because a failed send can also be silent, and giving up is the title that
  // must win. A repeated request has no title of its own and shows the waiting one.
  function title(): MessageKey {
    if (status === 'rejected') return 'ota.host.rejected';
    if (status === 'position-needed') return 'ota.host.positionNeeded';
    if (gaveUp) return 'ota.host.gaveUp';
    return reach?.kind === 'silent' ? 'ota.host.silent' : 'ota.host.waiting';
  }

  // The repeated border is tested before the problem border, so a request that was repeated keeps
  // it even after gaveUp. A rejection text takes the place of Detail whatever the status is.
  return (
    <OtaCard style={reach?.kind === 'repeated' ? styles.repeated : isProblem && styles.problem}>
      <Text role="heading" aria-level={2} style={ota.title}>
        {t(title())}
      </Text>
      {rejection === null ? (
        <Detail tab={tab} session={session} reach={reach} gaveUp={gaveUp} radioHolder={radioHolder} />
      ) : (
        <View style={ota.said}>
          <Text style={ota.body}>{rejection}</Text>
        </View>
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
  // Counted from the start of the session, whereas the silent wording below counts from
  // reach.sentAt.
  const age = relativeAgePhrase(session.startedAt, now);

  // The first match wins, from the most to the least decided state. The radio holder is named only
  // if the request has neither failed nor been found silent or repeated.
  function words(): string {
    if (session.status === 'position-needed') return t('ota.host.positionNeeded.detail');
    if (gaveUp) {
      const alsoSilent = reach?.kind === 'silent' ? t('ota.host.gaveUp.alsoSilent') : '';
      // The 0 satisfies the type: gaveUp already implies a host message, but the compiler can't
      // see that across the props.
      return t('ota.host.gaveUp.detail', { age, attempts: session.host?.attempts ?? 0, reach: alsoSilent });
    }
    if (reach?.kind === 'silent') return t('ota.host.silent.detail', { age: relativeAgePhrase(reach.sentAt, now) });
    if (reach?.kind === 'repeated') return t('ota.host.repeated.detail');
    if (radioHolder !== null) return t('ota.host.sent.detail.via', { age, holder: radioHolder });
    return t('ota.host.sent.detail', { age });
  }

  // The tip explains silence alone. After giving up it is left out, though the sentence may still
  // mention the silence.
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
  const holder = useEngineValue((engine) => engine.leaseHolder);
  const beacons = useEngineValue(({ config }) => config.beacons);
  // Judges the configured beacons for this callsign. A problem found here is shown as text and
  // doesn't disable the button.
  const unfit = describePositionBeaconProblem(positionBeaconProblem(beacons, callsign), callsign);

  // Sending comes first, then a finished send without a problem, which offers another. With sentBy
  // 'holder' and no problem, for example, the label is the "again" one; if a problem is set, it
  // goes back to the send or ask wording.
  function label(): string {
    if (beacon.isSending) return t('ota.host.beaconSending');
    if (beacon.sentBy !== null && beacon.problem === null) return t('ota.host.beaconAgain');
    return holder === null ? t('ota.host.beaconSend') : t('ota.host.beaconAsk', { holder });
  }

  // The button is locked while a beacon is being sent. Sent gets a holder's name only if the
  // holder was the one asked and still has the lease; otherwise it gets null.
  return (
    <>
      {holder !== null && <Text style={ota.meta}>{t('ota.host.beaconViaHolder', { holder })}</Text>}
      {unfit !== null && <Text style={ota.problem}>{unfit}</Text>}
      <OtaPrimaryButton size="small" label={label()} disabled={beacon.isSending} onPress={beacon.send} />
      {beacon.problem === null && beacon.sentBy !== null && (
        <Sent session={session} callsign={callsign} askedHolder={beacon.sentBy === 'holder' ? holder : null} />
      )}
    </>
  );
}

interface SentProps {
  readonly session: OtaSession;
  readonly callsign: string;
  readonly askedHolder: string | null;
}

function Sent({ session, callsign, askedHolder: holder }: SentProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Searches by callsign and session start, so the outcome belongs to this request and can change
  // as packets come in.
  const proof = usePacketsValue(({ packets }) => positionProof(packets, callsign, session.startedAt));
  // Proof outranks the request to the holder: once the beacon is found in the packets, who sent it
  // no longer matters.
  if (holder !== null && !proof) return <Text style={ota.meta}>{t('ota.host.beaconAsked', { holder })}</Text>;
  if (proof) {
    return (
      <Text style={ota.meta}>
        {t(proof.repeated ? 'ota.host.beaconRepeated' : 'ota.host.beaconHeard', { callsign })}
      </Text>
    );
  }
  // Reached with no proof and no holder to name.
  return (
    <View style={styles.line}>
      <Text style={[ota.meta, styles.shrinks]}>{t('ota.host.beaconUnrepeated', { callsign })}</Text>
      <InfoTip label={t('ota.info.more')} placement="ota.host.beaconUnrepeated">
        {t('ota.host.beaconUnrepeated.why')}
      </InfoTip>
    </View>
  );
}

/**
 * In React Native a text in a row doesn't shrink by default, so without shrinks a long sentence
 * would push the tip beyond the edge.
 */
const useStyles = makeStyles(({ stateColors }) => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  shrinks: { flexShrink: 1 },
  problem: { borderWidth: 1.5, borderColor: stateColors.failed },
  repeated: { borderWidth: 1.5, borderColor: stateColors.repeated },
}));
