/*
 * Shows received blasts in one card under a label, each with its sender, time and message.
 * `BlastList` draws the heading and the dividers and hands the fields of each blast to `BlastRow`,
 * which formats the time with the app's clock.
 */
import { Fragment } from 'react';
import { Text, View } from 'react-native';
import { Callsign, makeStyles, useClock } from '../../../ui';
import type { OtaReceivedBlast } from '../bot/broadcasts';
import { OtaDivider, OtaSectionLabel } from '../kit';
import { useOtaStyles } from '../use-ota-styles';

interface BlastListProps {
  readonly label: string;
  /** Shown behind the label. */
  readonly count?: number;
  /**
   * Shown in the order given. The ids serve as React keys, so they must be unique within the list.
   */
  readonly blasts: readonly OtaReceivedBlast[];
}

/** What the stations of an op told all the others. */
export function BlastList({ label, count, blasts }: BlastListProps) {
  const ota = useOtaStyles();
  // An empty list hides the label too, so callers needn't check first. The hook stays above this
  // return because React needs the same hooks on every render.
  if (blasts.length === 0) return null;
  return (
    <>
      <OtaSectionLabel text={label} count={count} />
      <View style={ota.cardFlush}>
        {blasts.map(({ id, at, sender, message }, index) => (
          <Fragment key={id}>
            {index > 0 && <OtaDivider />}
            <BlastRow at={at} sender={sender} message={message} />
          </Fragment>
        ))}
      </View>
    </>
  );
}

interface BlastRowProps {
  readonly at: number;
  readonly sender: string;
  readonly message: string;
}

function BlastRow({ at, sender, message }: BlastRowProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const { clock } = useClock();
  return (
    <View style={styles.row}>
      <View style={styles.head}>
        <Callsign value={sender} size={13} link />
        <Text style={ota.meta}>{clock(at)}</Text>
      </View>
      <Text style={ota.body}>{message}</Text>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  row: { gap: 3, paddingHorizontal: 14, paddingVertical: 10 },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 10 },
}));
