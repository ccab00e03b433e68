import { Text } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import type { DeliveryState, Message } from '../../storage';
import { makeStyles } from '../../ui';

/** Once it is answered, the way no longer matters; one that waits is still to be sent everywhere. */
const MATTERS_IN: ReadonlySet<DeliveryState | null> = new Set(['transmitted', 'digipeated', 'failed']);

type SentMessage = Pick<Message, 'id' | 'state'>;

/** Which links did not take a message that others took, and why; of several messages the first that has such links. */
export function useMissed(messages: readonly SentMessage[]): string | null {
  const t = useT();
  const links = useEngineValue(({ missedLinks }) => {
    const missed = messages.find(({ id, state }) => MATTERS_IN.has(state) && missedLinks.has(id));
    return missed && [...(missedLinks.get(missed.id)?.values() ?? [])].join('; ');
  });
  return links === undefined ? null : t('delivery.missed', { links });
}

/** Stands below the mark of a message, which only tells how it did go out. */
export function MissedNote({ messages }: { readonly messages: readonly SentMessage[] }) {
  const styles = useStyles();
  const missed = useMissed(messages);
  return missed && <Text style={styles.note}>{missed}</Text>;
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  note: { ...type.caption, color: stateColors.failed },
}));
