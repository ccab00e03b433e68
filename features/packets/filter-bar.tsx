/*
 * Shows the current view filter as a button and opens a sheet in which to change it. The filter
 * itself lives in the engine, and only the open state of the sheet is kept here. Each chip carries
 * the change it would make to the filter as drawn, and a press passes the whole new filter to the
 * engine at once, so there is nothing left to confirm on closing. The engine's new filter then
 * redraws both the button and the chips.
 */
import { dequal } from 'dequal';
import { type ReactNode, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import {
  ALL_KINDS,
  DEFAULT_VIEW_FILTER,
  isNoopViewFilter,
  toggleChannel,
  toggleKind,
  type ViewFilter,
  withChannels,
} from '../../engine/view-filter';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { type Channel, channelById, channelTypeLabel } from '../../links/channels/channel';
import { fonts, hapticSelect, IconFilter, makeStyles, radius, Sheet, Touchable, useShared, useTheme } from '../../ui';
import { ABSENT_PLACES } from '../../ui/navigation/absent-places';
import { AGE_PRESETS, summarizeViewFilter } from './view-filter-texts';

/** Says what the map, the stations and the packets leave out, and lets the operator choose it. */
export function FilterBar() {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const filter = useEngineValue((engine) => engine.viewFilter);
  const channels = useEngineValue(({ config }) => config.channels);
  const [open, setOpen] = useState(false);
  const filtered = !isNoopViewFilter(filter);
  // A filter may name a channel by id alone, so the labels are looked up here. The summary is
  // shown and read out only when the filter leaves something out.
  const summary = summarizeViewFilter(filter, t, (id) => channelLabel(channels, id));
  const title = t('filter.title');
  return (
    <>
      <Touchable
        role="button"
        aria-label={filtered ? `${title}, ${summary}` : title}
        hitSlop={8}
        onPress={() => setOpen(true)}
        style={[styles.button, filtered && styles.filtered]}
      >
        <IconFilter size={15} color={filtered ? colors.onBrand : colors.neutral700} />
        {filtered && (
          <Text numberOfLines={1} style={styles.summary}>
            {summary}
          </Text>
        )}
      </Touchable>
      <FilterSheet visible={open} filter={filter} channels={channels} onClose={() => setOpen(false)} />
    </>
  );
}

interface FilterSheetProps {
  readonly visible: boolean;
  readonly filter: ViewFilter;
  readonly channels: readonly Channel[];
  readonly onClose: () => void;
}

function FilterSheet({ visible, filter, channels, onClose }: FilterSheetProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // The choice needs both the setting and a platform that has the place for global stations.
  const worldEnabled = useEngineValue(({ config }) => config.worldEnabled) && !ABSENT_PLACES.has('global-stations');
  const setViewFilter = useEngineValue((engine) => engine.setViewFilter);
  // `hideGlobal` may be missing from a filter, and missing counts as false here.
  const { maxAgeMin, origin, kinds, pinnedOnly, viaIssOnly, hideGlobal = false } = filter;
  const configured = channels.map(({ id }) => id);

  // Gives a haptic tick only when the filter really changes. `hideGlobal` is brought to a plain
  // boolean on both sides first, because a missing value and false would otherwise compare as
  // different. The engine is called in either case, also for a press on a chip that is already
  // selected.
  function apply(next: ViewFilter) {
    if (!dequal({ ...filter, hideGlobal }, { ...next, hideGlobal: next.hideGlobal === true })) hapticSelect();
    detached('filter.setViewFilter', setViewFilter(next));
  }

  // The change is laid over the current filter, so fields it doesn't name stay as they are.
  // Callers work out `change` while drawing, for every chip and not just the pressed one, so the
  // helpers used for it must have no side effects. The label is also the key and must be unique
  // within its group; the chips for single channels are keyed by id instead, since two channels
  // can share a name.
  const chip = (label: string, selected: boolean, change: Partial<ViewFilter>, dimWhenAll = false) => (
    <Chip
      key={label}
      label={label}
      selected={selected}
      dimWhenAll={dimWhenAll}
      onPress={() => apply({ ...filter, ...change })}
    />
  );

  // Null stands for no restriction, but the groups show it differently. With `channels` null only
  // the chip for all is selected. With `kinds` null every kind is selected but dim, as nobody
  // picked them. Pinned and ISS can both be on, and the chip for all turns both off. A single
  // channel leaves nothing to choose, so that group is hidden. Clearing applies the default filter
  // and leaves the sheet open.
  return (
    <Sheet visible={visible} onClose={onClose} label={t('filter.title')}>
      <View style={styles.header}>
        <Text style={type.navTitle}>{t('filter.title')}</Text>
        <Text style={type.caption}>{t('filter.appliesTo')}</Text>
      </View>
      <ScrollView style={styles.choices} contentContainerStyle={styles.choicesContent}>
        <Choice label={t('filter.heardWithin')}>
          {AGE_PRESETS.map(({ label, minutes }) =>
            chip(label ?? t('filter.age.all'), maxAgeMin === minutes, { maxAgeMin: minutes }),
          )}
        </Choice>
        <Choice label={t('filter.heardVia')}>
          {(['all', 'rf', 'is'] as const).map((way) =>
            chip(t(`filter.origin.${way}`), origin === way, { origin: way }),
          )}
        </Choice>
        {channels.length > 1 && (
          <Choice label={t('filter.channels')}>
            {chip(t('filter.channels.all'), filter.channels === null, withChannels(filter, [], configured))}
            {channels.map(({ id }) => (
              <Chip
                key={id}
                label={channelLabel(channels, id)}
                selected={filter.channels?.includes(id) ?? false}
                onPress={() => apply(toggleChannel(filter, id, configured))}
              />
            ))}
          </Choice>
        )}
        <Choice label={t('filter.stationType')}>
          {ALL_KINDS.map((kind) =>
            chip(t(`filter.kind.${kind}`), kinds?.includes(kind) ?? true, toggleKind(filter, kind), kinds === null),
          )}
        </Choice>
        <Choice label={t('filter.only')}>
          {chip(t('filter.only.all'), !pinnedOnly && !viaIssOnly, { pinnedOnly: false, viaIssOnly: false }, true)}
          {chip(t('filter.only.pinned'), pinnedOnly, { pinnedOnly: !pinnedOnly })}
          {chip(t('filter.only.iss'), viaIssOnly, { viaIssOnly: !viaIssOnly })}
        </Choice>
        {worldEnabled && (
          <Choice label={t('filter.global')}>
            {chip(t('filter.global.shown'), !hideGlobal, { hideGlobal: false })}
            {chip(t('filter.global.hidden'), hideGlobal, { hideGlobal: true })}
          </Choice>
        )}
      </ScrollView>
      <View style={styles.footer}>
        <Touchable
          role="button"
          style={[shared.wideButton, styles.footerButton]}
          onPress={() => apply(DEFAULT_VIEW_FILTER)}
        >
          <Text style={shared.wideButtonText}>{t('filter.clear')}</Text>
        </Touchable>
        <Touchable role="button" style={[shared.wideButton, styles.footerButton, styles.done]} onPress={onClose}>
          <Text style={[shared.wideButtonText, styles.doneText]}>{t('filter.done')}</Text>
        </Touchable>
      </View>
    </Sheet>
  );
}

/**
 * A name of only spaces counts as none and gives way to the label of the type. A channel that
 * can't be found, such as one a filter still names after its removal, is shown by its id.
 */
function channelLabel(channels: readonly Channel[], id: string): string {
  const channel = channelById(channels, id);
  return channel ? channel.name.trim() || channelTypeLabel(channel.type) : id;
}

/**
 * The group role carries the label, so a screen reader can tell which question the chips belong
 * to.
 */
function Choice({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View role="group" aria-label={label} style={styles.choice}>
      <Text style={type.sectionLabel}>{label}</Text>
      <View style={shared.chipRow}>{children}</View>
    </View>
  );
}

interface ChipProps {
  readonly label: string;
  readonly selected: boolean;
  /** It stands for everything, which nobody has chosen. */
  readonly dimWhenAll?: boolean;
  readonly onPress: () => void;
}

/**
 * Has three looks: plain when not selected, filled when selected, and only a darker border when
 * selected but dimmed. `aria-selected` ignores the dimming, so assistive technology hears of a
 * dimmed chip as selected.
 */
function Chip({ label, selected, dimWhenAll = false, onPress }: ChipProps) {
  const styles = useStyles();
  const shared = useShared();
  const strong = selected && !dimWhenAll;
  return (
    <Touchable
      role="button"
      aria-selected={selected}
      onPress={onPress}
      style={[shared.chip, styles.chip, selected && (strong ? styles.strong : styles.dim)]}
    >
      <Text style={[shared.chipText, strong && styles.strongText]}>{label}</Text>
    </Touchable>
  );
}

/**
 * `choices` may shrink but not grow: the sheet stays as low as its content allows, and when room
 * is short the choices scroll while the footer keeps its height. `summary` is capped at 150, so a
 * long filter can't crowd the header.
 */
const useStyles = makeStyles(({ colors }) => ({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    minWidth: 32,
    minHeight: 26,
    paddingHorizontal: 9,
    borderRadius: radius.chip,
    backgroundColor: colors.surfaceRaised,
  },
  filtered: { backgroundColor: colors.brand500 },
  summary: { flexShrink: 1, maxWidth: 150, fontFamily: fonts.bodySemi, fontSize: 12, color: colors.onBrand },
  header: { paddingHorizontal: 18, paddingVertical: 12 },
  choices: { flexShrink: 1, flexGrow: 0 },
  choicesContent: { paddingHorizontal: 18, gap: 16 },
  choice: { gap: 8 },
  // The names of channels may be long.
  chip: { maxWidth: '100%', paddingVertical: 5 },
  strong: { backgroundColor: colors.text, borderColor: colors.text },
  strongText: { color: colors.bg },
  dim: { borderColor: colors.text },
  footer: { flexDirection: 'row', gap: 10, paddingHorizontal: 18, paddingTop: 16, paddingBottom: 6 },
  footerButton: { flex: 1 },
  done: { backgroundColor: colors.text },
  doneText: { color: colors.bg },
}));
