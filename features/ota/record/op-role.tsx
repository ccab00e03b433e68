/*
 * Prints the user's side of an op as a small coloured label; the role picks both the text and the
 * style, so a further role needs a translation and an entry in useStyles.
 */
import { Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, makeStyles } from '../../../ui';
import type { OtaHistoryOp } from '../bot/history';

/** Which side of an op the user was on. */
export function OpRole({ role }: Pick<OtaHistoryOp, 'role'>) {
  const styles = useStyles();
  const t = useT();
  return <Text style={styles[role]}>{t(`ops.row.${role}`)}</Text>;
}

const useStyles = makeStyles(({ colors, stateColors }) => {
  const kicker = { fontFamily: fonts.monoSemi, fontSize: 11, letterSpacing: 0.6 };
  return { hosted: { ...kicker, color: colors.brand600 }, chased: { ...kicker, color: stateColors.repeated } };
});
