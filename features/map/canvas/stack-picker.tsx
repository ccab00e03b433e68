/*
 * Lets the user choose among several map targets that one tap has hit. The backdrop and the panel
 * are separate components, so that other controls can be layered between them; both report closing
 * through the same kind of callback. Each row gets its symbol, name and badge from one function
 * that evens out the kinds of target, and pressing it hands the whole target back. Nothing is
 * remembered here: the caller owns the list and must take it away after a choice or on closing.
 */
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { stationProvenance } from '../../../storage';
import { CloseButton, makeStyles, ProvenanceBadge, radius, SymbolGlyph, Touchable, useTheme } from '../../../ui';
import { type MapTarget, targetKey } from '../../map-drawing/map-target';
import { worldName, worldSymbol } from '../../world/world-names';

interface StackPickerProps {
  readonly targets: readonly MapTarget[];
  readonly onChoose: (target: MapTarget) => void;
  readonly onClose: () => void;
}

/** Dims the map behind the list. The map's buttons stand over it and can still be pressed. */
export function StackBackdrop({ onClose }: Pick<StackPickerProps, 'onClose'>) {
  const styles = useStyles();
  // Kept out of the focus order and hidden from screen readers, which have the panel's close
  // button for the same purpose.
  return <Pressable style={styles.backdrop} onPress={onClose} accessible={false} tabIndex={-1} aria-hidden />;
}

/** Lists what lies under a tap too close together to tell what was meant. No button may lie on a row of it. */
export function StackPicker({ targets, onChoose, onClose }: StackPickerProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const count = targets.length;
  // The title speaks of trails only if there is nothing else in the list; a single symbol among
  // them gives the general wording. The count goes along for the plural.
  const title = t(targets.every(({ kind }) => kind === 'trail') ? 'map.stack.trails' : 'map.stack.stacked', { count });
  return (
    <View pointerEvents="box-none" style={StyleSheet.absoluteFill}>
      <View role="dialog" aria-label={title} style={styles.panel}>
        <View style={styles.header}>
          <Text style={[type.sectionLabel, styles.title]}>{title}</Text>
          <CloseButton onPress={onClose} />
        </View>
        <ScrollView style={styles.list} bounces={false}>
          {targets.map((target) => (
            <TargetRow key={targetKey(target)} target={target} onPress={() => onChoose(target)} />
          ))}
        </ScrollView>
      </View>
    </View>
  );
}

/**
 * The line under the name comes from a text key built with the target's kind, so a new kind needs
 * a text of its own.
 */
function TargetRow({ target, onPress }: { readonly target: MapTarget; readonly onPress: () => void }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { symbol, name, provenance } = looksOf(target);
  return (
    <Touchable role="button" wash onPress={onPress} style={styles.row}>
      <SymbolGlyph table={symbol?.table} code={symbol?.code ?? ''} size={24} spoken />
      <View style={styles.words}>
        <Text style={type.callsign} numberOfLines={1}>
          {name}
        </Text>
        <Text style={type.caption}>{t(`map.stack.${target.kind}`)}</Text>
      </View>
      {provenance && <ProvenanceBadge value={provenance} size={10} />}
    </Touchable>
  );
}

/**
 * Brings the kinds of target to one shape. The default case serves stations and trails alike,
 * since both carry a station; a trail therefore looks like its station, and only the caption
 * differs. Provenance is null for the others, which leaves out the badge.
 */
function looksOf(target: MapTarget) {
  switch (target.kind) {
    case 'object':
      return { symbol: target.object.symbol, name: target.object.name, provenance: null };
    case 'world':
      return { symbol: worldSymbol(target.point.symbol), name: worldName(target.point.id), provenance: null };
    default: {
      const { station } = target;
      return { symbol: station.symbol, name: station.callsign, provenance: stationProvenance(station) };
    }
  }
}

/**
 * The automatic margins centre the panel once its maximum width applies: on a screen 800 wide, 744
 * lie between the insets, and the panel takes 420 with 162 left on either side. On one 390 wide it
 * simply fills the 334 between them.
 */
const useStyles = makeStyles(({ colors, shadowLg }) => ({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: colors.scrim, ...({ cursor: 'default' } as object) },
  panel: {
    position: 'absolute',
    left: 28,
    right: 28,
    top: '26%',
    maxWidth: 420,
    marginHorizontal: 'auto',
    borderRadius: radius.card,
    backgroundColor: colors.surfaceRaised,
    overflow: 'hidden',
    ...shadowLg,
  },
  header: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 16, paddingVertical: 12 },
  title: { flex: 1 },
  list: { maxHeight: 264 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderTopWidth: 1,
    borderTopColor: colors.dividerSoft,
  },
  words: { flex: 1, minWidth: 0 },
}));
