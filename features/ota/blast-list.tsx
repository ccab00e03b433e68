/*
 * Lists the blasts of an op under a heading, in the order in which they come in, each row with its
 * sender, time and text. `BlastList` adds the heading, card and dividers; `BlastRow` draws a
 * single blast and can stand elsewhere too.
 */
import { Fragment } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../foundation/i18n-provider';
import { Callsign, makeStyles, useClock } from '../../ui';
import type { OtaReceivedBlast } from './broadcasts';
import { OtaDivider, OtaSectionLabel } from './kit';
import { useOtaStyles } from './use-ota-styles';

/** What the stations of an op told all the others. */
export function BlastList({ blasts }: { readonly blasts: readonly OtaReceivedBlast[] }) {
  const ota = useOtaStyles();
  const t = useT();
  // Without this an empty list would leave a heading over an empty card.
  if (blasts.length === 0) return null;
  return (
    <>
      <OtaSectionLabel text={t('otaHost.blasts')} />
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

/**
 * Draws no divider of its own: the list puts one before every row but the first, so three blasts
 * get two.
 */
export function BlastRow({ at, sender, message }: BlastRowProps) {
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
