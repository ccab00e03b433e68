import { Text, useWindowDimensions } from 'react-native';
import { drawn, signsOf } from '../../modem/morse-code';
import { fonts, makeStyles } from '../../ui';

const SIGNS_BEFORE = 3;
/** Three figures would push the current sign out of the smallest phones. */
const SIGNS_BEFORE_IF_NARROW = 2;
const NARROW_BELOW = 360;
const SIGNS_AFTER = 4;
/** A page would make one of three ordinary blanks. */
const GAP = '\u00A0'.repeat(3);

interface OutgoingStripProps {
  readonly text: string;
  /** How many of its characters have gone out. */
  readonly position: number;
}

/** The sign that is being sent, between the last and the next ones. */
export function OutgoingStrip({ text, position }: OutgoingStripProps) {
  const styles = useStyles();
  const signs = signsOf(text);
  const found = signs.findIndex((sign) => 'to' in sign && sign.to > position);
  const current = found < 0 ? signs.length : found;
  const before = useWindowDimensions().width < NARROW_BELOW ? SIGNS_BEFORE_IF_NARROW : SIGNS_BEFORE;
  const first = Math.max(0, current - before);
  return (
    <Text
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      numberOfLines={1}
      ellipsizeMode="clip"
      style={styles.strip}
    >
      {signs.slice(first, current + SIGNS_AFTER + 1).map((sign, index) => {
        const place = first + index;
        if (!('to' in sign)) {
          return (
            <Text key={place} style={styles.dim}>
              {' / '}
            </Text>
          );
        }
        const look = sign.to <= position ? styles.dim : sign.from <= position ? styles.current : null;
        return (
          <Text key={place} style={look}>
            {`${text.slice(sign.from, sign.to)} ${drawn(sign.pattern)}${GAP}`}
          </Text>
        );
      })}
    </Text>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  strip: { fontFamily: fonts.monoSemi, fontSize: 14, lineHeight: 20, color: colors.text },
  dim: { color: colors.neutral700 },
  current: { color: colors.brand700 },
}));
