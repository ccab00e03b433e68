import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { formatCallsign } from '../../../core';
import { useEngine, usePackets } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackEvent } from '../../../foundation/reports/analytics';
import { timeOfDay } from '../../../foundation/time/timing';
import { POSITION_QUERY } from '../../../messaging/station-queries';
import type { Station } from '../../../storage';
import { makeStyles, useNow } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { DeliveryPips } from '../../delivery/delivery-pips';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import { MissedNote } from '../../delivery/missed-note';
import { useAnswer } from '../use-answer';
import { WideAction } from '../wide-action';

const FRESH_MS = 3_600_000;

interface PositionQueryProps {
  readonly callsign: string;
  /** Null when it was never heard. */
  readonly station: Station | null;
}

/** Asks a station that has said nothing of its position for an hour. */
export function PositionQuery({ callsign, station }: PositionQueryProps) {
  const { identity } = useEngine();
  const now = useNow(true);
  const positionAt = station?.lastPositionAt ?? null;
  const isFresh = positionAt !== null && now - positionAt <= FRESH_MS;
  if (isFresh || callsign === formatCallsign(identity)) return null;
  return <AskForPosition callsign={callsign} />;
}

interface Asked {
  readonly id: string;
  readonly at: number;
}

function AskForPosition({ callsign }: { readonly callsign: string }) {
  const styles = useStyles();
  const t = useT();
  const { sendTransient, watchStations } = useEngine();
  const underWay = useRef(false);
  const [sending, setSending] = useState(false);
  const [asked, setAsked] = useState<Asked | null>(null);
  const [problem, setProblem] = useState<string | null>(null);

  async function ask() {
    if (underWay.current) return;
    underWay.current = true;
    setSending(true);
    setProblem(null);
    try {
      const result = await sendTransient(callsign, POSITION_QUERY);
      if (!result.ok) return setProblem(result.problem);
      setAsked({ id: result.id, at: timeOfDay() });
      trackEvent('query', 'position_asked');
      // Its answer may come over the internet alone, whose filter has to let it through.
      await watchStations([callsign], 'query');
    } finally {
      underWay.current = false;
      setSending(false);
    }
  }

  return (
    <View>
      <WideAction
        role="button"
        label={t(sending ? 'station.sending' : 'station.requestPosition')}
        disabled={sending}
        onPress={() => detached('station.requestPosition', ask())}
      />
      <View style={styles.texts}>
        <CommandPreview addressee={callsign} text={POSITION_QUERY} />
        {asked && <QueryStatus key={asked.id} {...asked} />}
        <Text style={styles.note}>{t('station.requestPosition.note')}</Text>
        {problem !== null && (
          <Text role="alert" style={styles.problem}>
            {problem}
          </Text>
        )}
      </View>
    </View>
  );
}

function QueryStatus({ id, at }: Asked) {
  const styles = useStyles();
  const t = useT();
  const { transientDelivery } = useEngine();
  // Whatever happens to the query, a packet is logged for it.
  const heard = usePackets();
  const now = useNow(true);
  const delivery = useAnswer('station.transientDelivery', () => transientDelivery(id), [heard], null);
  const state = deliveryStateLabel(delivery?.state, t);
  if (!delivery || state === null) return null;
  return (
    <>
      <View style={styles.status}>
        <DeliveryPips {...delivery} />
        <Text style={styles.note}>{t('station.query', { state, age: relativeAgePhrase(at, now) })}</Text>
      </View>
      <MissedNote messages={[{ id, state: delivery.state }]} />
    </>
  );
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  texts: { gap: 6, marginHorizontal: 20, marginBottom: 14 },
  status: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  note: type.caption,
  problem: { ...type.secondary, color: stateColors.failed },
}));
