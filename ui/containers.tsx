import { Children, Fragment, isValidElement, type ReactNode } from 'react';
import { type Role, type StyleProp, View, type ViewStyle } from 'react-native';
import { makeStyles, radius } from './theme';

interface ContainerProps {
  readonly children?: ReactNode;
  readonly style?: StyleProp<ViewStyle>;
}

/** A raised card that takes the room its parent has left: around a list, a form, a chart. */
export function Panel({ children, role, style }: ContainerProps & { readonly role?: Role }) {
  const styles = useStyles();
  return (
    <View role={role} style={[styles.panel, style]}>
      <View style={styles.panelContent}>{children}</View>
    </View>
  );
}

/** The line between two rows of a panel, from `inset` onwards. */
export function PanelDivider({ inset = 0 }: { readonly inset?: number }) {
  const styles = useStyles();
  return <View style={[styles.divider, { marginLeft: inset }]} />;
}

/** A card of rows with a line between each two; without rows it isn't there. */
export function Group({ children, style, inset = 0 }: ContainerProps & { readonly inset?: number }) {
  const styles = useStyles();
  const rows = Children.toArray(children);
  if (rows.length === 0) return null;
  return (
    <View style={[styles.group, style]}>
      {rows.map((row, index) => (
        <Fragment key={isValidElement(row) ? row.key : index}>
          {index > 0 && <PanelDivider inset={inset} />}
          {row}
        </Fragment>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, shadowSm }) => ({
  panel: {
    flex: 1,
    marginHorizontal: 14,
    backgroundColor: colors.surfaceRaised,
    borderRadius: radius.card,
    ...shadowSm,
  },
  panelContent: { flex: 1, borderRadius: radius.card, backgroundColor: colors.surfaceRaised, overflow: 'hidden' },
  divider: { height: 1, backgroundColor: colors.dividerSoft },
  group: {
    backgroundColor: colors.surfaceRaised,
    borderRadius: radius.card,
    paddingHorizontal: 16,
    overflow: 'hidden',
    ...shadowSm,
  },
}));
