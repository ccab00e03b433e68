/*
 * Holds the pieces from which group pages are built: a heading with its ask button, the send
 * status, a row for one group, and hooks that open or join a room. A question goes to the group
 * server as a message whose text is just the letter. Its answer is not returned here but has to be
 * read from the messages. Headings that are given the same asking state rest together while one
 * question is under way.
 */
import { useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { GROUP_SERVER } from '../../../messaging/groups/group-names';
import type { Message } from '../../../storage';
import {
  IconChevron,
  MiniButton,
  makeStyles,
  SectionHeading,
  Touchable,
  type useOneAction,
  useTheme,
} from '../../../ui';
import { SendStatus } from '../../delivery/send-status';
import { ServiceMark } from '../../services/service-mark';

/** The station's groups, or all there are. */
export type Question = 'L' | 'D';

export interface GroupsPartProps {
  readonly messages: readonly Message[];
  /**
   * Its busy field names the question under way and is null at rest. Give the same object to each
   * heading that should wait for the others.
   */
  readonly asking: ReturnType<typeof useOneAction<Question>>;
  readonly openRoom: (group: string) => void;
}

export function useOpenRoom(): (group: string) => void {
  const router = useRouter();
  return (group) => router.push({ pathname: '/net/[group]', params: { group } });
}

/** Joins a group and shows its room. */
export function useJoin(): (group: string) => void {
  const joinNet = useEngineValue((engine) => engine.joinNet);
  const openRoom = useOpenRoom();
  // The room opens only after joinNet has resolved, so a join that fails leaves the user on the
  // same page.
  return (group) =>
    detached(
      'groups.join',
      joinNet(group).then(() => openRoom(group)),
    );
}

interface HeadingProps {
  /**
   * A catalog key and not finished text, as Heading translates it itself.
   */
  readonly label: string;
  readonly button: MessageKey;
  readonly question: Question;
  readonly asking: GroupsPartProps['asking'];
  readonly disabled?: boolean;
}

/** Names a part of the page, with the button that asks the server for it. */
export function Heading({ label, button, question, asking, disabled = false }: HeadingProps) {
  const styles = useStyles();
  const t = useT();
  const send = useEngineValue((engine) => engine.send);
  // Any question under way counts, not only this heading's own: while "L" is busy, the "D" button
  // rests too. The disabled prop adds a reason of the caller's, such as replies still arriving.
  const isResting = disabled || asking.busy !== null;
  const ask = () =>
    detached(
      'groups.ask',
      asking.run(question, () => send(GROUP_SERVER, question, { requestAck: true })),
    );
  return (
    <View style={styles.heading}>
      <SectionHeading label={label} />
      <MiniButton label={t(button)} disabled={isResting} onPress={ask} style={styles.ask} />
    </View>
  );
}

/** How far the question has come. */
export function Status(props: { readonly message: Message | null; readonly label: string }) {
  const styles = useStyles();
  return (
    <View style={styles.status}>
      <SendStatus {...props} />
    </View>
  );
}

interface GroupRowProps {
  readonly title: string;
  /**
   * False stands for a mark that does not apply, so a caller can write a condition followed by &&
   * and the label. The texts also serve as React keys and must differ within a row.
   */
  readonly marks: readonly (string | false)[];
  readonly description?: string | null;
  readonly facts: readonly (string | false | null)[];
  readonly onPress: () => void;
}

export function GroupRow({ title, marks, description, facts, onPress }: GroupRowProps): ReactNode {
  const styles = useStyles();
  const { type } = useTheme();
  // Empty facts are dropped before joining, so 'ABC', null and 'N0CALL' give "ABC · N0CALL" with
  // no stray dot. A null or empty description takes up no line.
  return (
    <Touchable role="button" wash scaleTo={1} onPress={onPress} style={styles.row}>
      <View style={styles.texts}>
        <View style={styles.title}>
          <Text numberOfLines={1} style={[type.bodyStrong, styles.shrinks]}>
            {title}
          </Text>
          {marks.map((mark) => mark && <ServiceMark key={mark} label={mark} />)}
        </View>
        {description ? (
          <Text numberOfLines={2} style={type.secondary}>
            {description}
          </Text>
        ) : null}
        <Text style={type.caption}>{facts.filter(Boolean).join(' · ')}</Text>
      </View>
      <IconChevron />
    </Touchable>
  );
}

/**
 * The minWidth of 0 and the flexShrink let long texts give way inside the row instead of pushing
 * the chevron out.
 */
const useStyles = makeStyles(({ colors }) => ({
  heading: { flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'space-between', paddingRight: 18 },
  ask: { marginBottom: 3 },
  status: { paddingHorizontal: 20 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 11 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  shrinks: { flexShrink: 1, color: colors.text },
}));
