/*
 * Offers callsigns as chips below the recipient field, so that a press fills in what would
 * otherwise be typed. The threads and stations known at first are held by a ref, suggestRecipients
 * ranks them for the chosen radio, and the pressed callsign goes back through onPick.
 */
import { useMemo, useRef } from 'react';
import { useEngineValue, useStationsValue, useThreadsValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Station, Thread } from '../../../storage';
import { Chip, ChipRow } from '../../../ui';
import { suggestRecipients } from './recipients';

interface RecipientChipsProps {
  readonly channelId: string | null;
  readonly recipient: string;
  readonly onPick: (callsign: string) => void;
}

export function RecipientChips({ channelId, recipient, onPick }: RecipientChipsProps) {
  const t = useT();
  const own = useEngineValue(({ config }) => config.callsign);
  const known = useFirstKnown();
  const callsigns = useMemo(() => suggestRecipients({ ...known, channelId, own }), [known, channelId, own]);
  if (callsigns.length === 0) return null;
  // Suggestions come trimmed and in capitals, so the typed text is brought to the same form: '
  // q1abc' marks the chip Q1ABC as chosen.
  const typed = recipient.trim().toUpperCase();
  return (
    <ChipRow label={t('files.to')}>
      {callsigns.map((callsign) => (
        <Chip key={callsign} label={callsign} chosen={callsign === typed} onPress={() => onPick(callsign)} />
      ))}
    </ChipRow>
  );
}

interface Known {
  readonly threads: readonly Thread[];
  readonly stations: readonly Station[];
}

/** What was known when the chips first had something to show: they would move under the finger with every packet. */
function useFirstKnown(): Known {
  const first = useRef<Known | null>(null);
  // Once the ref is filled, the selector returns the held array whatever the view has by then, so
  // the memos built on it keep their results.
  const threads = useThreadsValue((view) => first.current?.threads ?? view.threads);
  const stations = useStationsValue((view) => first.current?.stations ?? view.stations);
  const now = useMemo(() => ({ threads, stations }), [threads, stations]);
  // Both lists are held together as soon as either has an entry. While both are empty nothing is
  // held, and a later render can still take what has arrived.
  if (threads.length > 0 || stations.length > 0) first.current ??= now;
  return first.current ?? now;
}
