/*
 * Draws the card that holds settings rows, along with the headings and small info tips used in and
 * around it. `SettingsGroup` sets a context to true around its card, and rows read that through
 * `useInGroup` to leave out their own card styling. The headings hand their `info` to `TitleInfo`,
 * which draws nothing when there is none, so callers pass it on without a test.
 */
import { Children, createContext, Fragment, isValidElement, type ReactNode, useContext } from 'react';
import { Text, View } from 'react-native';
import { InfoTip } from '../help/info-tip';
import { makeStyles, useTheme } from '../theme';
import { useShared } from './shared';

/** What the small "i" beside a title explains. */
export interface SettingsInfo {
  readonly text: string;
  /** Where it stands, for usage statistics. */
  readonly placement: string;
  /** A page of the documentation that tells more. */
  readonly docs?: string;
}

/** Rows inside a group leave the card to it; alone they are cards themselves. */
const GroupContext = createContext(false);

/**
 * False outside a `SettingsGroup`, by the default of the context. Inside one it is true at any
 * depth, not just for direct children.
 */
export function useInGroup(): boolean {
  return useContext(GroupContext);
}

interface SettingsGroupProps {
  readonly title?: string;
  readonly detail?: string;
  /** After the title, in its line. */
  readonly accessory?: ReactNode;
  readonly info?: SettingsInfo;
  readonly children?: ReactNode;
}

/** A card of rows that belong together. */
export function SettingsGroup({ title, detail, accessory, info, children }: SettingsGroupProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  // `toArray` drops null, undefined and booleans, so a row left out by a condition gets no
  // divider. It also gives elements the keys that the fragments below take over. A component that
  // renders nothing still counts as a row and gets its line.
  const rows = Children.toArray(children);
  // Without a title or detail the header is left out, and `accessory` and `info` with it; an empty
  // string counts as none. Three rows get three lines under a header, but two without one.
  const headed = Boolean(title || detail);
  return (
    <GroupContext value={true}>
      <View style={shared.group}>
        {headed && (
          <View style={shared.groupHeader}>
            <View style={shared.groupTitleRow}>
              {title ? (
                <Text role="heading" aria-level={2} style={[type.bodyStrong, styles.shrinks]}>
                  {title}
                </Text>
              ) : null}
              <TitleInfo title={title ?? ''} info={info} />
              {accessory}
            </View>
            {detail ? <Text style={type.caption}>{detail}</Text> : null}
          </View>
        )}
        {rows.map((row, index) => (
          <Fragment key={isValidElement(row) ? row.key : index}>
            {(headed || index > 0) && <View style={shared.groupDivider} />}
            {row}
          </Fragment>
        ))}
      </View>
    </GroupContext>
  );
}

/** Texts and fields inside a group. */
export function GroupBody({ children }: { readonly children?: ReactNode }) {
  return <View style={useShared().groupBody}>{children}</View>;
}

export function TitleInfo({ title, info }: { readonly title: string; readonly info?: SettingsInfo }) {
  if (!info) return null;
  return (
    <InfoTip label={title} placement={info.placement} docs={info.docs}>
      {info.text}
    </InfoTip>
  );
}

interface FieldHeadingProps {
  readonly label: string;
  readonly info?: SettingsInfo;
  readonly strong?: boolean;
}

/** What stands above a field of a form. */
export function FieldHeading({ label, info, strong = false }: FieldHeadingProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.field}>
      <Text style={[strong ? type.bodyStrong : type.caption, styles.shrinks]}>{label}</Text>
      <TitleInfo title={label} info={info} />
    </View>
  );
}

interface SectionHeadingProps {
  readonly label: string;
  readonly info?: SettingsInfo;
}

/** What stands between two cards. */
export function SectionHeading({ label, info }: SectionHeadingProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  // Without info the text carries the margins itself. With it they move to the line around text
  // and tip, so `styles.section` must keep the same 20, 18 and 8 as `shared.heading`.
  if (!info) {
    return (
      <Text role="heading" aria-level={2} style={shared.heading}>
        {label}
      </Text>
    );
  }
  return (
    <View style={styles.section}>
      <Text role="heading" aria-level={2} style={[type.sectionLabel, styles.shrinks]}>
        {label}
      </Text>
      <TitleInfo title={label} info={info} />
    </View>
  );
}

/**
 * `shrinks` lets a long title wrap, where it would otherwise push the tip out of the line.
 */
const useStyles = makeStyles(() => ({
  shrinks: { flexShrink: 1 },
  field: { flexDirection: 'row', alignItems: 'center', gap: 6, marginBottom: 6 },
  section: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    marginHorizontal: 20,
    marginTop: 18,
    marginBottom: 8,
  },
}));
