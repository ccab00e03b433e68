/*
 * Draws a button that sums up which kinds of conversation are shown, and a sheet in which they are
 * ticked. The choice isn't kept here: `kinds` comes from the caller, each tap sends a whole new
 * set through `onChange`, and the ticks move when the caller passes that set back. The only state
 * of its own is whether the sheet is open.
 */
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { DEFAULT_THREAD_KINDS } from '../../../engine/view-filter';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { ThreadKind } from '../../../storage';
import {
  fonts,
  hapticSelect,
  IconCheck,
  IconChevron,
  IconFilter,
  makeStyles,
  radius,
  Sheet,
  Touchable,
  useShared,
  useTextScale,
  useTheme,
} from '../../../ui';
import { describeThreadKinds, type ThreadKindOption } from './thread-kinds';

type ThreadKinds = ReadonlySet<ThreadKind>;

/**
 * Holds at a text scale of 1 and grows with the operator's setting: at 1.5 the button may be 285
 * wide.
 */
const WIDEST = 190;

/**
 * `kinds` should hold no kind that is missing from `options`, because the two are compared by
 * their size.
 */
interface ThreadFilterBarProps {
  readonly options: readonly ThreadKindOption[];
  readonly kinds: ThreadKinds;
  readonly onChange: (kinds: ThreadKinds) => void;
}

/** Says which kinds of conversation the list shows, and lets the operator choose them. */
export function ThreadFilterBar({ options, kinds, onChange }: ThreadFilterBarProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const [open, setOpen] = useState(false);
  // With five options and four kinds chosen the button is filled with the brand colour, as a sign
  // that something is left out. Comparing sizes is enough as long as the chosen kinds are among
  // those offered.
  const filtered = kinds.size !== options.length;
  // Icon, text and chevron share one colour, which has to change with the background to stay
  // readable.
  const ink = filtered ? colors.onBrand : colors.neutral700;
  return (
    <>
      <Touchable
        role="button"
        onPress={() => setOpen(true)}
        style={[styles.bar, { maxWidth: WIDEST * useTextScale() }, filtered && styles.filtered]}
      >
        <IconFilter size={14} color={ink} />
        <Text numberOfLines={1} style={[styles.summary, { color: ink }]}>
          {describeThreadKinds(options, kinds, t)}
        </Text>
        <View style={styles.down}>
          <IconChevron size={11} color={ink} strokeWidth={2.8} />
        </View>
      </Touchable>
      <KindsSheet visible={open} options={options} kinds={kinds} onChange={onChange} onClose={() => setOpen(false)} />
    </>
  );
}

interface KindsSheetProps extends ThreadFilterBarProps {
  readonly visible: boolean;
  readonly onClose: () => void;
}

/**
 * There is no draft to confirm: a tap takes effect in the list behind at once, and the button at
 * the bottom merely closes the sheet.
 */
function KindsSheet({ visible, options, kinds, onChange, onClose }: KindsSheetProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();

  // Rows and both shortcuts in the header go through here, so they share the haptic feedback and
  // the copying into a new set.
  function choose(chosen: Iterable<ThreadKind>) {
    const next = new Set(chosen);
    // Feedback is given only for a real change. Equal sizes don't settle it: from direct and group
    // to direct and net both count two, but net is new. Pressing the shortcut for all when all are
    // ticked stays still.
    if (next.size !== kinds.size || [...next].some((kind) => !kinds.has(kind))) hapticSelect();
    onChange(next);
  }

  // Builds a new list instead of changing `kinds`, which belongs to the caller. The last tick can
  // be taken away too, which leaves an empty set and a list without conversations.
  function flip(kind: ThreadKind) {
    choose(kinds.has(kind) ? [...kinds].filter((other) => other !== kind) : [...kinds, kind]);
  }

  return (
    <Sheet visible={visible} onClose={onClose} label={t('threadFilterBar.show')}>
      <View style={styles.header}>
        <Text style={[type.navTitle, styles.title]}>{t('threadFilterBar.show')}</Text>
        <Touchable role="button" style={shared.miniButton} onPress={() => choose(DEFAULT_THREAD_KINDS)}>
          <Text style={shared.miniButtonText}>{t('threadFilterBar.default')}</Text>
        </Touchable>
        <Touchable role="button" style={shared.miniButton} onPress={() => choose(options.map(({ kind }) => kind))}>
          <Text style={shared.miniButtonText}>{t('threadFilterBar.all')}</Text>
        </Touchable>
      </View>
      <ScrollView style={styles.list}>
        {options.map((option) => (
          <KindRow
            key={option.kind}
            option={option}
            chosen={kinds.has(option.kind)}
            onPress={() => flip(option.kind)}
          />
        ))}
      </ScrollView>
      <Touchable role="button" style={[shared.wideButton, styles.done]} onPress={onClose}>
        <Text style={shared.wideButtonText}>{t('threadKind.done')}</Text>
      </Touchable>
    </Sheet>
  );
}

interface KindRowProps {
  readonly option: ThreadKindOption;
  readonly chosen: boolean;
  readonly onPress: () => void;
}

/**
 * The whole row is the checkbox, so the tick box inside is mere drawing and the state is told
 * through `aria-checked`. The count comes with the option and stays the same whether the kind is
 * chosen or not.
 */
function KindRow({ option: { labelKey, detailKey, count }, chosen, onPress }: KindRowProps) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  return (
    <Touchable role="checkbox" aria-checked={chosen} wash scaleTo={1} onPress={onPress} style={styles.row}>
      <View style={[styles.box, chosen && styles.ticked]}>
        {chosen && <IconCheck size={12} color={colors.onBrand} strokeWidth={3.4} />}
      </View>
      <View style={styles.texts}>
        <Text style={[type.bodyStrong, chosen && styles.chosen]}>{t(labelKey)}</Text>
        <Text style={type.caption}>{t(detailKey)}</Text>
      </View>
      <Text style={styles.count}>{count}</Text>
    </Touchable>
  );
}

/**
 * In the sheet the kinds scroll within a height of 420 and don't stretch, so the header and the
 * closing button keep their place around them. Both the header's wrapping and the shrinking
 * summary make room for long translations.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 38,
    paddingHorizontal: 13,
    borderRadius: radius.pill,
    backgroundColor: colors.surfaceRaised,
  },
  filtered: { backgroundColor: colors.brand500 },
  summary: { flexShrink: 1, fontFamily: fonts.bodySemi, fontSize: 12.5 },
  down: { transform: [{ rotate: '90deg' }] },
  header: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 18,
    paddingVertical: 12,
  },
  title: { flexGrow: 1 },
  list: { maxHeight: 420, flexGrow: 0 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 13, paddingHorizontal: 18, paddingVertical: 10 },
  box: {
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.chip,
    borderWidth: 1.5,
    borderColor: colors.neutral500,
  },
  ticked: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  texts: { flex: 1, minWidth: 0 },
  chosen: { color: colors.brand700 },
  count: { ...type.data, fontSize: 12 },
  done: { marginTop: 12, marginHorizontal: 18 },
}));
