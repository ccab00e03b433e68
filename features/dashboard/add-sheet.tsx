/*
 * Lists the tiles that the board lacks and offers each one as a button, with a way to reset the
 * board and one to close the sheet. It holds no state: a press on an offer hands the tile's id to
 * the caller, and what is shown follows from the props of the next render. Neither adding nor
 * resetting closes the sheet here, so the caller has to set `visible` to false itself.
 */
import { ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { IconPlus, makeStyles, Sheet, Touchable, useShared, useTheme } from '../../ui';
import type { TileId } from './tile-specs';

/**
 * The list gets at most this share of the window's height and scrolls beyond it, so that the
 * buttons below stay in reach: 480 of a window 800 high. With `flexGrow: 0` a short list takes no
 * more than it needs.
 */
const SHARE_OF_WINDOW = 0.6;

interface AddSheetProps {
  readonly visible: boolean;
  readonly onClose: () => void;
  /** The tiles that the board lacks. */
  readonly missing: readonly TileId[];
  readonly onAdd: (id: TileId) => void;
  /** Absent while the board is the one that everybody starts with. */
  readonly onReset?: () => void;
}

export function AddSheet({ visible, onClose, missing, onAdd, onReset }: AddSheetProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { height } = useWindowDimensions();
  return (
    <Sheet visible={visible} onClose={onClose} label={t('dashboard.add')}>
      <Text role="heading" aria-level={2} style={[type.navTitle, styles.title]}>
        {t('dashboard.add')}
      </Text>
      <ScrollView style={{ maxHeight: height * SHARE_OF_WINDOW, flexGrow: 0 }}>
        {missing.length === 0 && <Text style={[type.caption, styles.none]}>{t('dashboard.add.none')}</Text>}
        {missing.map((id) => (
          <Offer key={id} id={id} onPress={() => onAdd(id)} />
        ))}
      </ScrollView>
      <View style={styles.foot}>
        <View>
          {onReset && (
            <Touchable role="button" hitSlop={8} onPress={onReset}>
              <Text style={styles.reset}>{t('dashboard.arrange.reset')}</Text>
            </Touchable>
          )}
        </View>
        <Touchable role="button" onPress={onClose} style={shared.smallButton}>
          <Text style={shared.smallButtonText}>{t('common.done')}</Text>
        </Touchable>
      </View>
    </Sheet>
  );
}

/**
 * The `aria-label` speaks for the whole button, so the detail would go unheard if it weren't
 * passed as the hint too.
 */
function Offer({ id, onPress }: { readonly id: TileId; readonly onPress: () => void }) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  // The id is part of the message keys: a new tile needs both its name and its `.detail` in the
  // translations.
  const [label, detail] = [t(`dashboard.tile.${id}`), t(`dashboard.tile.${id}.detail`)];
  return (
    <Touchable
      role="button"
      aria-label={t('dashboard.arrange.addOne', { label })}
      accessibilityHint={detail}
      wash
      scaleTo={1}
      onPress={onPress}
      style={styles.offer}
    >
      <IconPlus size={20} color={colors.brand600} />
      <View style={styles.words}>
        <Text style={type.bodyStrong}>{label}</Text>
        <Text style={type.caption}>{detail}</Text>
      </View>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  title: { paddingHorizontal: 16, paddingTop: 10, paddingBottom: 8 },
  none: { paddingHorizontal: 16, paddingVertical: 12 },
  offer: { flexDirection: 'row', alignItems: 'center', gap: 14, paddingHorizontal: 16, paddingVertical: 9 },
  words: { flex: 1 },
  foot: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 16,
    paddingTop: 12,
  },
  reset: { ...type.bodyStrong, color: colors.brand700 },
}));
