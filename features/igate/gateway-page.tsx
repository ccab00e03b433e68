import type { ReactNode } from 'react';
import { ScrollView, Text } from 'react-native';
import { GroupBody, makeStyles, SettingsGroup, SettingsPage, useShared, useTheme } from '../../ui';
import { ConnectionStatus } from '../radio/connection-status';
import { CounterTiles, type CounterTilesProps } from './counter-tiles';

interface GatewayPageProps {
  readonly title: string;
  readonly intro: string;
  readonly children: ReactNode;
}

/** The frame that the pages of the gate and the digipeater have in common. */
export function GatewayPage({ title, intro, children }: GatewayPageProps) {
  const shared = useShared();
  const styles = useStyles();
  return (
    <SettingsPage title={title} right={<ConnectionStatus />}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <Text style={styles.intro}>{intro}</Text>
        {children}
      </ScrollView>
    </SettingsPage>
  );
}

interface GatewayStatusProps extends CounterTilesProps {
  readonly title: string;
  readonly status: string;
  /** What keeps it from working. */
  readonly blocker: string | null;
  /** Whether it counts anything now. */
  readonly isRunning: boolean;
  /** What the least obvious of the numbers means. */
  readonly explained: string;
  /** How many packets it has passed over, and why. */
  readonly leftOut?: string | null;
}

/** Whether a gateway works, and what it has done since it began. */
export function GatewayStatus({ title, status, blocker, isRunning, tiles, explained, leftOut }: GatewayStatusProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <SettingsGroup title={title} detail={status}>
      {blocker !== null && (
        <GroupBody>
          <Text style={styles.blocker}>{blocker}</Text>
        </GroupBody>
      )}
      {isRunning && (
        <GroupBody>
          <CounterTiles tiles={tiles} />
          <Text style={type.caption}>{explained}</Text>
          {leftOut && <Text style={styles.blocker}>{leftOut}</Text>}
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  intro: { ...type.secondary, marginHorizontal: 20, marginBottom: 14 },
  blocker: { ...type.secondary, color: stateColors.failed },
}));
