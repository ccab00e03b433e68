/*
 * Draws the exports of the icons module that are functions, each with its name, and then a few
 * variants that need extra properties. The list is built once, when the module loads, so a new
 * icon appears without an entry here.
 */
import { Text, View } from 'react-native';
import * as icons from '../icons';
import { makeStyles, useTheme } from '../theme';
import { Chapter, Specimens } from './chapter';

/**
 * IconMap becomes ['Map', IconMap]; the check for 'Send' and 'Plus' below relies on the prefix
 * being gone. Exports that are not functions are dropped, and so would be a component wrapped in
 * memo, which is an object.
 */
const ICONS = Object.entries(icons).flatMap(([name, value]) =>
  typeof value === 'function' ? [[name.replace('Icon', ''), value as icons.Icon] as const] : [],
);

/** Each icon at its own size and in a larger drawing, where a slip of the pen shows. */
export function IconsChapter() {
  const styles = useStyles();
  const { type, colors } = useTheme();
  return (
    <Chapter>
      <Specimens title={`${ICONS.length} icons`}>
        {ICONS.map(([name, Icon]) => (
          <View key={name} style={styles.icon}>
            <View style={styles.drawings}>
              <Icon size={34} color={colors.neutral800} />
              <Icon color={name === 'Send' || name === 'Plus' ? colors.text : undefined} />
            </View>
            <Text style={type.tabLabel}>{name}</Text>
          </View>
        ))}
      </Specimens>
      <Specimens title="Variants">
        <icons.IconDrawer open />
        <icons.IconStar filled />
        <icons.IconStar strokeWidth={1.7} />
        <icons.IconOta size={40} strokeWidth={1.4} />
      </Specimens>
    </Chapter>
  );
}

const useStyles = makeStyles(() => ({
  icon: { width: 72, alignItems: 'center', gap: 6 },
  drawings: { flexDirection: 'row', alignItems: 'center', gap: 6, height: 36 },
}));
