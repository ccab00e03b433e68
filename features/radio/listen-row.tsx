import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { detached } from '../../foundation/detached';
import { Meter, makeStyles, useShared, useTheme, WideButton } from '../../ui';

const LEVEL_EVERY_MS = 250;
/** As loud as it should get. */
const FULL_LEVEL = 0.25;

export interface ListenRowProps {
  /** What the button does. */
  readonly label: string;
  readonly disabled: boolean;
  readonly onPress: () => void;
  readonly status: string;
  /** The name of the meter for screen readers. */
  readonly levelLabel: string;
  /** Asked while somebody looks; null while nothing is heard. */
  readonly readLevel: (() => Promise<number>) | null;
}

/** Starts and stops listening for something other than packets, and shows how loud it is. */
export function ListenRow({ label, disabled, onPress, status, levelLabel, readLevel }: ListenRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.row}>
      <View style={styles.button}>
        <WideButton tone="main" label={label} disabled={disabled} onPress={onPress} />
      </View>
      <View style={[shared.rowText, styles.status]}>
        <Text role="status" style={type.bodyStrong}>
          {status}
        </Text>
        <LevelMeter label={levelLabel} read={readLevel} />
      </View>
    </View>
  );
}

interface LevelMeterProps {
  readonly label: string;
  readonly read: ListenRowProps['readLevel'];
}

function LevelMeter({ label, read }: LevelMeterProps) {
  const [level, setLevel] = useState(0);
  useEffect(() => {
    if (!read) return;
    const timer = setInterval(() => detached('radio.level', read().then(setLevel)), LEVEL_EVERY_MS);
    return () => clearInterval(timer);
  }, [read]);
  const percent = read ? Math.min(100, Math.round((level / FULL_LEVEL) * 100)) : 0;
  return <Meter role="meter" label={label} percent={percent} />;
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  button: { minWidth: 104 },
  status: { gap: 8 },
}));
