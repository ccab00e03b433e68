/*
 * Draws the dialog in which the map's layers, looks and followed source are set. Current values
 * come from the engine's config and `useMapLayers`, and each press goes straight back through
 * `save` or `toggleLayer`, so the panel keeps no copy of its own. Single choices pass through
 * `Options` to `Chips` and `Chip`, while layers are rows that tick independently. The digipeater
 * in focus is the exception: it is handed in by the parent and reported back to it, not saved
 * here.
 */
import type { KeyboardEvent, ReactNode } from 'react';
import { ScrollView, type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  CloseButton,
  fonts,
  hapticSelect,
  IconCheck,
  makeStyles,
  mouseFirst,
  radius,
  Touchable,
  useTheme,
} from '../../../ui';
import {
  MAP_COVERAGE_OPTIONS,
  MAP_FOLLOW_OPTIONS,
  MAP_LAYER_OPTIONS,
  MAP_MARK_SIZE_OPTIONS,
  MAP_THEME_OPTIONS,
  type MapLayers,
  type MapOption,
} from '../../map-drawing/map-options';
import type { CoverageFocus } from '../canvas/map-content';
import { useMapChanges, useMapLayers } from '../use-map-settings';

/**
 * Also used by the parent to work out whether the panel fits beside the buttons, so the drawn
 * width and that sum must stay the same number.
 */
export const LAYER_PANEL_WIDTH = 232;

export interface CoverageChoice {
  /**
   * Null when no single digipeater is picked; the saved scope then decides what counts as chosen.
   */
  readonly coverageFocus: CoverageFocus | null;
  readonly onCoverageFocusChange: (focus: CoverageFocus | null) => void;
}

interface LayerPanelProps extends CoverageChoice {
  /**
   * An upper limit only: a short list leaves the panel lower, a long one scrolls inside it.
   */
  readonly maxHeight: number;
  readonly style: StyleProp<ViewStyle>;
  readonly onClose: () => void;
}

/** What the map shows, how it looks and what it follows. */
export function LayerPanel({ maxHeight, style, onClose, ...coverage }: LayerPanelProps) {
  // What the rest pattern leaves in `coverage` is exactly the two members of `CoverageChoice`,
  // spread further down into `CoverageChips`. A new prop of the panel has to be taken out by name,
  // or it travels along.
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Locked layers get no row at all, so they cannot be toggled from here.
  const { layers, lockedLayers } = useMapLayers();
  const { toggleLayer, save } = useMapChanges();
  // Picks out just the four settings that the chips compare against. The names on the right are
  // the same config keys that `save` is called with below, so the two have to be changed together.
  const chosen = useEngineValue(({ config }) => ({
    follow: config.mapFollowSource,
    theme: config.mapAppearance,
    textSize: config.mapTextSize,
    symbolSize: config.mapSymbolSize,
  }));

  // From outside of the panel, Escape closes it too, and the focus stays where it is.
  function onKeyDown(event: KeyboardEvent) {
    // Gets only keys pressed while the focus is inside the panel, since they bubble up to its
    // root. Everything but Escape passes on untouched.
    if (event.key !== 'Escape') return;
    event.preventDefault();
    onClose();
  }

  // The follow choice stands outside the `ScrollView`, so it stays in view while the rest scrolls.
  // The key handler and `dataSet` are spread through a cast because the types of React Native's
  // `View` don't know them. The coverage chips hang under their own row and only while that layer
  // is on, since a scope means nothing for a hidden layer.
  return (
    <View
      role="dialog"
      aria-label={t('map.a11y.layers')}
      style={[styles.panel, { maxHeight }, style]}
      {...({ onKeyDown, dataSet: { sheet: 'on' } } as object)}
    >
      <View style={styles.header}>
        <Text style={[type.sectionLabel, styles.title]}>{t('map.followPanel')}</Text>
        <CloseButton onPress={onClose} />
      </View>
      <View style={styles.follow}>
        <Options
          label={t('map.followPanel')}
          options={MAP_FOLLOW_OPTIONS}
          value={chosen.follow}
          onChange={(value) => save('mapFollowSource', value)}
        />
        <Text style={type.caption}>{t('map.followPanel.note')}</Text>
      </View>
      <ScrollView style={styles.rest} contentContainerStyle={styles.restContent} persistentScrollbar>
        <Section label={t('map.themePanel')}>
          <Options
            label={t('map.themePanel')}
            options={MAP_THEME_OPTIONS}
            value={chosen.theme}
            onChange={(value) => save('mapAppearance', value)}
          />
        </Section>
        <Section label={t('map.textSizePanel')}>
          <Options
            label={t('map.textSizePanel')}
            options={MAP_MARK_SIZE_OPTIONS}
            value={chosen.textSize}
            onChange={(value) => save('mapTextSize', value)}
          />
        </Section>
        <Section label={t('map.symbolSizePanel')}>
          <Options
            label={t('map.symbolSizePanel')}
            options={MAP_MARK_SIZE_OPTIONS}
            value={chosen.symbolSize}
            onChange={(value) => save('mapSymbolSize', value)}
          />
        </Section>
        <Section label={t('map.layersPanel')}>
          {MAP_LAYER_OPTIONS.filter(({ value }) => !lockedLayers.has(value)).map((option) => (
            <View key={option.value}>
              <LayerRow option={option} shown={layers[option.value]} onToggle={toggleLayer} />
              {option.value === 'coverage' && layers.coverage && <CoverageChips {...coverage} />}
            </View>
          ))}
        </Section>
      </ScrollView>
    </View>
  );
}

function Section({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.section}>
      <Text style={type.sectionLabel}>{label}</Text>
      {children}
    </View>
  );
}

/**
 * `Value` ties the options, the current value and the callback together, so a theme can't be
 * passed to a handler that expects a text size.
 */
interface OptionsProps<Value> {
  readonly label: string;
  readonly options: readonly MapOption<Value>[];
  readonly value: Value;
  readonly onChange: (value: Value) => void;
}

/**
 * Exactly the option equal to `chosen` is marked; a value that matches none leaves all chips
 * unmarked. Values serve as React keys too, so they must be unique within one list. Pressing the
 * chosen chip calls `onChange` again with the same value.
 */
function Options<Value extends string>({ label, options, value: chosen, onChange }: OptionsProps<Value>) {
  const t = useT();
  return (
    <Chips label={label}>
      {options.map(({ value, label }) => (
        <Chip key={value} label={t(label)} chosen={value === chosen} onPress={() => onChange(value)} />
      ))}
    </Chips>
  );
}

/**
 * The radio group around a set of chips. Its label is read out but not drawn, which is why callers
 * that also show a heading pass the same text twice.
 */
function Chips({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <View role="radiogroup" aria-label={label} style={useStyles().chips}>
      {children}
    </View>
  );
}

interface ChipProps {
  readonly label: string;
  readonly chosen: boolean;
  readonly onPress: () => void;
}

/** Narrower than those of settings, so that three stand in one line. */
function Chip({ label, chosen, onPress }: ChipProps) {
  // Inside the panel there are 232 − 2 (borders) − 28 (padding) = 202 points. Three chips with two
  // gaps of 6 leave about 63 for each; a longer label moves a chip to the next line.
  const styles = useStyles();

  function press() {
    hapticSelect();
    onPress();
  }

  // A finger gets 4 points more on each side, which makes the 30 point chip 38 high to the touch.
  return (
    <Touchable
      role="radio"
      aria-checked={chosen}
      hitSlop={mouseFirst() ? 0 : 4}
      onPress={press}
      style={[styles.chip, chosen && styles.chosen]}
    >
      <Text style={[styles.chipText, chosen && styles.chosenText]} numberOfLines={1}>
        {label}
      </Text>
    </Touchable>
  );
}

interface LayerRowProps {
  /**
   * The option's value has to be a key of `MapLayers`, because it is both looked up in `layers`
   * and handed to `onToggle`.
   */
  readonly option: MapOption<keyof MapLayers>;
  readonly shown: boolean;
  readonly onToggle: (layer: keyof MapLayers) => void;
}

function LayerRow({ option: { value, label, note }, shown, onToggle }: LayerRowProps) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();

  // Reports which layer was pressed, not its new state; `shown` changes only when the parent
  // passes it in anew.
  function toggle() {
    hapticSelect();
    onToggle(value);
  }

  // The name for screen readers is set to the label alone, so the note below it isn't part of it.
  return (
    <Touchable role="checkbox" aria-checked={shown} aria-label={t(label)} wash onPress={toggle} style={styles.row}>
      <View style={[styles.box, shown && styles.ticked]}>
        {shown && <IconCheck size={13} strokeWidth={3} color={colors.onBrand} />}
      </View>
      <View style={styles.words}>
        <Text style={type.bodyStrong} numberOfLines={1}>
          {t(label)}
        </Text>
        {note && <Text style={type.caption}>{t(note)}</Text>}
      </View>
    </Touchable>
  );
}

/** Whose coverage shows: one digipeater's, the own station's, or everybody's. */
function CoverageChips({ coverageFocus, onCoverageFocusChange }: CoverageChoice) {
  // A digipeater in focus outranks the saved scope. With scope 'mine' and a focus, only the
  // digipeater's chip is chosen; pressing it drops the focus, and 'mine' is marked again without
  // anything having been saved.
  const t = useT();
  const scope = useEngineValue(({ config }) => config.mapCoverageScope);
  const { save } = useMapChanges();
  return (
    <Chips label={t('map.coveragePanel')}>
      {coverageFocus && <Chip label={coverageFocus.digi} chosen onPress={() => onCoverageFocusChange(null)} />}
      {MAP_COVERAGE_OPTIONS.map(({ value, label }) => (
        <Chip
          key={value}
          label={t(label)}
          chosen={!coverageFocus && scope === value}
          onPress={() => {
            // The focus has to go as well: while it is set, no scope chip counts as chosen,
            // whatever has been saved.
            onCoverageFocusChange(null);
            save('mapCoverageScope', value);
          }}
        />
      ))}
    </Chips>
  );
}

/**
 * The negative margin of `row` cancels its padding: the wash reaches 6 points past the text on
 * both sides, while the boxes stay in line with the headings. `rest` may shrink, which is what
 * makes the list scroll once `maxHeight` is reached.
 */
const useStyles = makeStyles(({ colors, shadowMd }) => ({
  panel: {
    position: 'absolute',
    width: LAYER_PANEL_WIDTH,
    borderRadius: radius.card,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceRaised,
    overflow: 'hidden',
    ...({ overflowY: 'auto' } as object),
    ...shadowMd,
  },
  header: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 14, paddingTop: 12, paddingBottom: 8 },
  title: { flex: 1 },
  follow: {
    gap: 6,
    paddingHorizontal: 14,
    paddingBottom: 12,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  rest: { flexShrink: 1 },
  restContent: { paddingHorizontal: 14, paddingBottom: 10 },
  section: { gap: 7, paddingTop: 12 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  chip: {
    minHeight: 30,
    justifyContent: 'center',
    paddingHorizontal: 10,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: colors.border,
  },
  chosen: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  chipText: { fontFamily: fonts.bodySemi, fontSize: 12, color: colors.neutral700 },
  chosenText: { color: colors.onBrand },
  row: {
    flexDirection: 'row',
    gap: 10,
    paddingVertical: 6,
    marginHorizontal: -6,
    paddingHorizontal: 6,
    borderRadius: 8,
  },
  box: {
    width: 19,
    height: 19,
    marginTop: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 5,
    borderWidth: 1.5,
    borderColor: colors.neutral500,
  },
  ticked: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  words: { flex: 1, minWidth: 0 },
}));
