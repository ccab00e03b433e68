/*
 * Draws the rows of settings pages: one that opens a page, one with a switch, and one with a
 * segmented choice. Each asks `useInGroup` whether to bring its own card or leave that to the
 * group around it. `NavRow` has its inside drawn by `NavRowContent`, while the other two put their
 * words into `RowText` and their control after it. The rows hold no state: values come in as
 * props, and changes go out through the callbacks.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { CHEVRON_SIZE, IconChevron, IconExternal } from '../icons';
import { useTightWindow } from '../screen-hooks';
import { useWordsRoom } from '../text/room-for-text';
import { makeStyles, useTheme } from '../theme';
import { Touchable } from '../touchable';
import { Segmented, type SegmentedProps, TapSwitch } from './controls';
import { type SettingsInfo, TitleInfo, useInGroup } from './groups';
import { useShared } from './shared';

interface NavRowProps {
  readonly title: string;
  readonly status?: string;
  /**
   * Lines that the status may take before it is cut, 1 if not given. A tight window lifts the
   * limit.
   */
  readonly statusLines?: number;
  /** Shown in a tile at the start. */
  readonly leading?: ReactNode;
  /** A switch of its own, which doesn't open the page. */
  readonly toggle?: {
    readonly value: boolean;
    readonly disabled?: boolean;
    readonly onChange: (value: boolean) => void;
  };
  /**
   * Tints the row and colours its status.
   */
  readonly attention?: boolean;
  /** The page that it opens stands beside the list. */
  readonly selected?: boolean;
  /** What it opens is outside the app. */
  readonly external?: boolean;
  readonly onPress: () => void;
}

/** A row that opens another page. */
export function NavRow(props: NavRowProps) {
  const { title, status, toggle, attention = false, selected = false, external = false, onPress } = props;
  const shared = useShared();
  const styles = useStyles();
  const inGroup = useInGroup();
  // Later entries win, so a selected row that also wants attention takes the background of
  // `rowSelected`. Entries that are false are skipped.
  const look = [
    inGroup ? shared.groupRow : shared.navRow,
    attention && (inGroup ? shared.groupRowAttention : shared.navRowAttention),
    selected && shared.rowSelected,
  ];

  // Without a switch the row is a single button or link, and the texts inside give it its spoken
  // name.
  if (!toggle) {
    return (
      <Touchable
        role={external ? 'link' : 'button'}
        aria-selected={selected || undefined}
        aria-current={selected ? 'page' : undefined}
        onPress={onPress}
        wash
        style={look}
      >
        <NavRowContent {...props} />
      </Touchable>
    );
  }

  // Screen readers find nothing inside a button, so the one that opens the page lies under the switch, not around it.
  return (
    <View style={look}>
      <Touchable
        role="button"
        aria-label={status ? `${title}, ${status}` : title}
        aria-selected={selected || undefined}
        aria-current={selected ? 'page' : undefined}
        scaleTo={1}
        onPress={onPress}
        wash
        style={[styles.under, !inGroup && styles.rounded]}
      />
      <NavRowContent {...props} />
    </View>
  );
}

/**
 * Beside a switch this lies over the button that `NavRow` draws first. `pointerEvents="none"` on
 * the words, the leading tile and the chevron lets presses fall through to that button; the switch
 * goes without it and catches its own. Take it from one of them, and that part of the row no
 * longer opens the page.
 */
function NavRowContent({ title, status, statusLines = 1, leading, toggle, attention, external }: NavRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const tight = useTightWindow();
  return (
    <>
      {leading ? (
        <View pointerEvents="none" style={shared.leadingBox}>
          {leading}
        </View>
      ) : null}
      <View pointerEvents="none" style={shared.rowText}>
        <Text style={type.bodyStrong}>{title}</Text>
        {status ? (
          <Text
            numberOfLines={tight ? undefined : statusLines}
            style={[type.caption, attention && styles.attentionStatus]}
          >
            {status}
          </Text>
        ) : null}
      </View>
      {toggle ? <TapSwitch {...toggle} label={title} /> : null}
      <View pointerEvents="none">{external ? <IconExternal /> : <IconChevron />}</View>
    </>
  );
}

interface ToggleRowProps {
  readonly title: string;
  readonly detail?: string;
  /** "warning" colours the detail: what is switched here has a price. */
  readonly tone?: 'normal' | 'warning';
  readonly value: boolean;
  readonly disabled?: boolean;
  readonly onChange: (value: boolean) => void;
  readonly info?: SettingsInfo;
}

/**
 * `disabled` dims the whole row, words included, and also reaches the switch itself. `tone`
 * touches the detail alone, so it shows nothing on a row without one.
 */
export function ToggleRow({ title, detail, tone = 'normal', value, disabled = false, onChange, info }: ToggleRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const inGroup = useInGroup();
  return (
    <View style={[inGroup ? shared.groupRow : shared.toggleRow, styles.wraps, disabled && styles.disabled]}>
      <RowText title={title} detail={detail} warning={tone === 'warning'} info={info} least={TOGGLE_TEXT} />
      <View style={styles.switch}>
        <TapSwitch value={value} disabled={disabled} onChange={onChange} label={title} />
      </View>
    </View>
  );
}

/**
 * The room that words ask for beside their control: 110 next to a switch, 130 next to a segmented
 * choice. `RowText` hands it to `useWordsRoom`.
 */
const TOGGLE_TEXT = 110;
const CHOICE_TEXT = 130;

interface ChoiceRowProps<Value extends string> extends SegmentedProps<Value> {
  readonly title: string;
  readonly detail?: string;
}

/**
 * All but the title and detail goes on to `Segmented` as it came. `label` stands after the spread,
 * so the title is what names the control.
 */
export function ChoiceRow<Value extends string>({ title, detail, ...choice }: ChoiceRowProps<Value>) {
  const shared = useShared();
  const styles = useStyles();
  const inGroup = useInGroup();
  return (
    <View style={[inGroup ? shared.groupRow : shared.toggleRow, styles.choice]}>
      <RowText title={title} detail={detail} least={CHOICE_TEXT} />
      <View style={styles.choices}>
        <Segmented {...choice} label={title} />
      </View>
    </View>
  );
}

interface RowTextProps {
  readonly title: string;
  readonly detail?: string;
  readonly warning?: boolean;
  readonly info?: SettingsInfo;
  /** How little room it accepts beside its control. */
  readonly least: number;
}

/**
 * Shared by `ToggleRow` and `ChoiceRow`, so that their words look alike. The tip stands in the
 * line of the title, and the detail runs below both.
 */
function RowText({ title, detail, warning = false, info, least }: RowTextProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={useWordsRoom(least)}>
      <View style={shared.groupTitleRow}>
        <Text style={[type.bodyStrong, styles.shrinks]}>{title}</Text>
        <TitleInfo title={title} info={info} />
      </View>
      {detail ? <Text style={[type.caption, warning && styles.warning]}>{detail}</Text> : null}
    </View>
  );
}

/**
 * The 12 in `switch` and `choices` is the gap of `row` in the shared styles. Chevron and gap
 * together make the space that follows the switch of a `NavRow`, so switches line up down a list.
 * `under` stretches the button across the whole row; `rounded` is for rows alone, as a group clips
 * its corners itself.
 */
const useStyles = makeStyles(({ colors, stateColors }) => ({
  under: StyleSheet.absoluteFill,
  rounded: { borderRadius: 16 },
  attentionStatus: { color: colors.brand700 },
  warning: { color: stateColors.failed },
  disabled: { opacity: 0.5 },
  wraps: { flexWrap: 'wrap', justifyContent: 'flex-end', rowGap: 8 },
  // Below those of rows that open a page.
  switch: { marginRight: CHEVRON_SIZE + 12 },
  // Long choices go under their title, before they press it into a column of single letters.
  choice: { flexWrap: 'wrap', rowGap: 8 },
  choices: { flexShrink: 1, marginRight: CHEVRON_SIZE + 12 },
  shrinks: { flexShrink: 1 },
}));
