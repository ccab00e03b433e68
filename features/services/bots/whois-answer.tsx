/*
 * Lays out a WHO-IS answer as rows of label and value, taken apart anew by parseWhoisAnswer in
 * each render. The rows are either plain, with text that can be selected, or buttons that copy, as
 * the copies flag says.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, Touchable, useCopied, useFactRoom, useTheme } from '../../../ui';
import { parseWhoisAnswer } from './whois-lookups';

const COPIED_MS = 1400;

interface AnswerTableProps {
  /**
   * The whole text, line breaks included, since the parser reads one line differently from
   * several.
   */
  readonly answer: string;
  /** A press on a row copies its value. */
  readonly copies?: boolean;
}

/** What WHO-IS says of somebody, part by part. */
export function AnswerTable({ answer, copies = false }: AnswerTableProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Holds the key of the copied row, not its value.
  const [copied, copy] = useCopied(COPIED_MS);
  const room = useFactRoom(84);
  return (
    <View>
      {parseWhoisAnswer(answer).map(({ label, value }, index) => {
        // The position serves as key because labels can repeat: an answer may give two callsigns.
        const row = String(index);
        const style = [styles.row, index > 0 && styles.ruled];
        const texts = (
          <>
            <Text style={[type.sectionLabel, room.label]}>{label ?? '·'}</Text>
            <Text selectable={!copies} style={[styles.value, room.value]}>
              {value}
            </Text>
          </>
        );
        if (!copies) {
          return (
            <View key={row} style={style}>
              {texts}
            </View>
          );
        }
        // The value is copied without its label, and the row tells which button has to say so.
        return (
          <Touchable key={row} role="button" wash scaleTo={1} style={style} onPress={() => copy(value, row)}>
            {texts}
            <Text style={type.dataStrong}>{t(copied === row ? 'common.copied.caps' : 'common.copy.caps')}</Text>
          </Touchable>
        );
      })}
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 12, paddingVertical: 8 },
  ruled: { borderTopWidth: 1, borderTopColor: colors.dividerSoft },
  value: { ...type.body, flex: 1, minWidth: 0 },
}));
