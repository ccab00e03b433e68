import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { decodeWireText } from '../../core';
import { timeOfDay } from '../../foundation/time/timing';
import { GroupBody, makeStyles, SettingsGroup, Touchable, useShared, useTheme } from '../../ui';
import { brokenAtHops } from '../packets/broken-at-hops';

interface ActivityListProps {
  /** None where the page is named so already. */
  readonly title?: string;
  readonly detail?: string;
  /** Shown while nothing has happened. */
  readonly empty: string;
  /** Newest first. */
  readonly entries: readonly ActivityEntry[];
}

interface ActivityEntry {
  readonly what: string;
  readonly warning?: boolean;
  /** The packet in its text form. */
  readonly summary: string;
  /** In the packet log, where it stands there. */
  readonly packetId: number | null;
}

/** What a gateway did with packets lately. */
export function ActivityList({ title, detail, empty, entries }: ActivityListProps) {
  const { type } = useTheme();
  return (
    <SettingsGroup title={title} detail={detail}>
      {entries.length === 0 && (
        <GroupBody>
          <Text style={type.secondary}>{empty}</Text>
        </GroupBody>
      )}
      {entries.map((entry, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same packet may stand there twice, and rows remember nothing
        <ActivityRow key={place} {...entry} />
      ))}
    </SettingsGroup>
  );
}

function ActivityRow({ what, warning = false, summary, packetId }: ActivityEntry) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const line = decodeWireText(summary);
  const texts = (
    <View style={shared.rowText}>
      <Text style={[type.caption, warning && styles.warning]}>{what}</Text>
      <Text numberOfLines={2} style={styles.summary}>
        {/* Where there is nothing to press, people can copy the line, and would copy the invisible marks with it. */}
        {packetId === null ? line : brokenAtHops(line)}
      </Text>
    </View>
  );
  if (packetId === null) return <View style={shared.groupRow}>{texts}</View>;
  return (
    <Touchable role="button" scaleTo={1} onPress={() => showInLog(packetId)} wash style={shared.groupRow}>
      {texts}
    </Touchable>
  );
}

function showInLog(packetId: number): void {
  router.push({
    pathname: '/packet-log',
    params: { highlight: String(packetId), highlightAt: String(timeOfDay()) },
  });
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  warning: { color: stateColors.failed },
  summary: { ...type.packet, overflowWrap: 'anywhere' } as object,
}));
