/*
 * Shows the other device that holds the station: its state, its links, its last check-in and its
 * last beacon, with buttons to make it beacon or to take the station over. The lease and the
 * holder's name come from the engine, and the ages are worked out at render time from a ticking
 * `now`. The buttons keep their own state: a beacon request goes through `useStationBeacon`, whose
 * later answer is shown below them unless a problem takes its place.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import type { LeaseStatus, ReportLink } from '../../../engine/features/cloud';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { silenceLabel } from '../../../foundation/locale/format-time';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { hapticTap, IconRadio, makeStyles, SmallButton, useNow, useOneAction, useShared, useTheme } from '../../../ui';
import { HOLDER_LINE_MS, ToneText, useToneColor } from './holder-line';
import { holderBeacon, holderQuietSince, holderRadio } from './holder-views';
import { carryProblemText, lastBeaconWords } from './holder-words';
import { useStationBeacon } from './use-station-beacon';

type HeldElsewhere = Extract<LeaseStatus, { readonly kind: 'elsewhere' }>;

/** The user's other device that is on the air as the station. Nothing while that is this one, or none. */
export function RemoteStationCard() {
  const lease = useEngineValue((engine) => engine.lease);
  const holder = useEngineValue((engine) => engine.leaseHolder);
  // When the lease is no longer held elsewhere, `Holder` unmounts, and with it go the shown
  // problem and any beacon request being followed.
  return lease.kind === 'elsewhere' && holder !== null ? <Holder lease={lease} holder={holder} /> : null;
}

interface HolderProps {
  readonly lease: HeldElsewhere;
  readonly holder: string;
}

function Holder({ lease, holder }: HolderProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const toneColor = useToneColor();
  // The clock runs for as long as the card is shown, so ages grow and the device can turn quiet
  // without a new lease arriving.
  const now = useNow(true, HOLDER_LINE_MS);
  const { report } = lease;
  const beacon = holderBeacon(lease);
  const isQuiet = holderQuietSince(lease, now) !== null;
  // Quiet is tested first because a silent device's last report may still list a working radio.
  // Only a device that is heard from is judged by its radio: 'up' gives 'onAir', and anything
  // else, including no radio, gives 'noRadio'.
  const state = isQuiet ? 'quiet' : holderRadio(lease)?.kind === 'up' ? 'onAir' : 'noRadio';
  // The same colour serves the icon and the state text, and also the check-in line while the
  // device is quiet.
  const color = toneColor(({ quiet: 'warn', onAir: 'ok', noRadio: 'bad' } as const)[state]);
  return (
    <View style={shared.transport}>
      <View style={shared.inlineRow}>
        <IconRadio size={16} color={color} />
        <Text numberOfLines={1} style={[type.bodyStrong, styles.name]}>
          {holder}
        </Text>
        <Text style={[shared.statusText, { color }]}>{t(`remote.state.${state}`)}</Text>
      </View>
      <View style={styles.facts}>
        <Text style={type.caption}>{t('remote.card.detail', { station: lease.station })}</Text>
        {report?.links.map((link, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two links may have one name
          <LinkLine key={place} link={link} />
        ))}
        <Text style={[type.caption, isQuiet && { color }]}>{checkInWords(lease, now, t)}</Text>
        {beacon && <Text style={type.caption}>{lastBeaconWords(beacon, now, t)}</Text>}
        {report?.takesRequests === false && (
          <Text style={shared.errorText}>{carryProblemText('not-taking', holder, t)}</Text>
        )}
      </View>
      <HolderButtons holder={holder} />
    </View>
  );
}

/**
 * Picks one sentence for the last check-in. The null test has to come first, since the age is
 * counted from `seenAt`.
 */
function checkInWords(lease: HeldElsewhere, now: number, t: Translate): string {
  if (lease.seenAt === null) return t('remote.card.noReport');
  const age = silenceLabel(now - lease.seenAt);
  // The quiet wording also comes before the background one: whether the app was in the background
  // matters only while the report is recent.
  if (holderQuietSince(lease, now) !== null) return t('remote.card.quiet', { age });
  return t(lease.report?.background ? 'remote.card.seenBackground' : 'remote.card.seen', { age });
}

function LinkLine({ link: { name, up, rx, tx } }: { readonly link: ReportLink }) {
  const shared = useShared();
  const t = useT();
  const counters = t('transport.counters', { received: rx, sent: tx });
  return <Text style={shared.mono}>{[name, t(up ? 'remote.link.up' : 'remote.link.down'), counters].join(' · ')}</Text>;
}

/**
 * Beaconing and taking over are guarded separately, so a beacon request still under way doesn't
 * block the take-over button.
 */
function HolderButtons({ holder }: { readonly holder: string }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const takeOverStation = useEngineValue((engine) => engine.takeOverStation);
  const beaconNow = useEngineValue((engine) => engine.beaconNow);
  const station = useStationBeacon();
  const beaconing = useOneAction<'beacon'>();
  const takingOver = useOneAction<'take-over'>();
  // Holds only what went wrong with the last press. While it is set it hides `station.answer`, so
  // an old answer never stands beside a new failure.
  const [problem, setProblem] = useState<string | null>(null);
  const isBeaconing = beaconing.busy !== null;

  async function beacon() {
    hapticTap();
    // Cleared before the request, so that the earlier problem doesn't look like the result of this
    // press.
    setProblem(null);
    // The holder is asked first. `beaconNow` runs on this device only when there is no holder or
    // the request comes back as 'nobody'.
    const outcome = await station.send(beaconNow);
    // 'asked' and 'sent' set nothing here. After 'asked', the words come from `station.answer`,
    // which changes as the other device's reports arrive.
    if (outcome.kind === 'problem') setProblem(outcome.text);
  }

  return (
    <>
      <View style={shared.inlineRow}>
        <SmallButton
          label={t(isBeaconing ? 'transport.beaconing' : 'transport.beacon')}
          spoken={t('ota.host.beaconAsk', { holder })}
          disabled={isBeaconing}
          onPress={() => detached('remote.ask', beaconing.run('beacon', beacon))}
        />
        <SmallButton
          label={t('beaconNow.takeOver')}
          disabled={takingOver.busy !== null}
          onPress={() =>
            detached(
              'remote.takeOver',
              takingOver.run('take-over', async () => void (await takeOverStation())),
            )
          }
        />
      </View>
      {problem !== null ? (
        <Text role="alert" style={shared.errorText}>
          {problem}
        </Text>
      ) : (
        station.answer && <ToneText said={station.answer} style={type.caption} />
      )}
    </>
  );
}

const useStyles = makeStyles(() => ({
  name: { flex: 1, minWidth: 0 },
  facts: { gap: 3 },
}));
