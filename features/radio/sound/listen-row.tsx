import { type ReactNode, useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { detached } from '../../../foundation/detached';
import { Meter, makeStyles, useShared, useTheme, WideButton } from '../../../ui';

const LEVEL_EVERY_MS = 250;
/** As loud as it should get. */
const FULL_LEVEL = 0.25;

interface ListenRowProps {
  /** What the button does. */
  readonly label: string;
  readonly disabled: boolean;
  readonly onPress: () => void;
  /** Stands before the status. */
  readonly lamp?: ReactNode;
  readonly status: string;
  /** Shows how loud it is. */
  readonly meter: ReactNode;
}

/** Starts and stops listening for something other than packets. */
export function ListenRow({ label, disabled, onPress, lamp, status, meter }: ListenRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.row}>
      <View style={styles.button}>
        <WideButton tone="main" label={label} disabled={disabled} onPress={onPress} />
      </View>
      <View style={[shared.rowText, styles.status]}>
        <View style={shared.inlineRow}>
          {lamp}
          <Text role="status" style={[type.bodyStrong, shared.rowText]}>
            {status}
          </Text>
        </View>
        {meter}
      </View>
    </View>
  );
}

interface LevelMeterProps {
  /** For screen readers. */
  readonly label: string;
  readonly level: number;
}

export function LevelMeter({ label, level }: LevelMeterProps) {
  return <Meter role="meter" label={label} percent={Math.min(100, Math.round((level / FULL_LEVEL) * 100))} />;
}

interface OwnLevelMeterProps {
  readonly label: string;
  /** Asked while somebody looks; null while nothing is heard. */
  readonly read: (() => Promise<number>) | null;
}

/** Finds out by itself how loud it is. */
export function OwnLevelMeter({ label, read }: OwnLevelMeterProps) {
  const [level, setLevel] = useState(0);
  useEffect(() => {
    if (!read) return;
    const timer = setInterval(() => detached('radio.level', read().then(setLevel)), LEVEL_EVERY_MS);
    return () => clearInterval(timer);
  }, [read]);
  return <LevelMeter label={label} level={read ? level : 0} />;
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  button: { minWidth: 104 },
  status: { gap: 8 },
}));
