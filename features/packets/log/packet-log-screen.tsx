/*
 * Puts the packet log page together and owns what its groups share: the one action that may run,
 * the stats and the last outcome. These travel down as tools. A group runs its work through them,
 * has the log counted again when it has changed, and reports the end with tell, which shows it in
 * the export group near the top.
 */
import { useRef, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { LearnMore, motionOn, SettingsPage, SmallButton, useOneAction, useShared, useTheme } from '../../../ui';
import { CaptureFile } from './capture-file';
import { PacketLogExport } from './packet-log-export';
import { ClearPacketLog, Retentions } from './packet-log-retention';
import { type Outcome, type PacketLogAction, type PacketLogTools, usePacketLogStats } from './packet-log-tools';

/** Takes the packet log out of the station and recordings in, and says how long the station remembers. */
export function PacketLogScreen() {
  const shared = useShared();
  const t = useT();
  // A single instance for all groups, so that an export, for example, also disables the buttons
  // for importing and clearing.
  const action = useOneAction<PacketLogAction>();
  const { stats, countAgain } = usePacketLogStats();
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const list = useRef<ScrollView>(null);

  // Null only removes the banner and leaves the scroll position alone.
  function tell(next: Outcome | null) {
    setOutcome(next);
    // It stands at the top, and the button that was pressed may be far below.
    if (next) list.current?.scrollTo({ y: 0, animated: motionOn() });
  }

  const tools: PacketLogTools = { ...action, stats, countAgain, tell };
  return (
    <SettingsPage title={t('settings.packetLog')}>
      <ScrollView ref={list} style={shared.list} contentContainerStyle={shared.listContent}>
        <Replaying />
        <PacketLogExport {...tools} outcome={outcome} />
        <CaptureFile {...tools} />
        <Retentions />
        <ClearPacketLog {...tools} />
        <LearnMore slug="packet-log" placement="settings-packet-log" />
      </ScrollView>
    </SettingsPage>
  );
}

function Replaying() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Read from the engine and not from this page, so a replay still shows, and can be stopped,
  // after the page was left and opened again.
  const replay = useEngineValue((engine) => engine.replay);
  const stopReplay = useEngineValue((engine) => engine.stopReplay);
  if (!replay) return null;
  // The total is the number of packets in the replay, not how many have arrived so far.
  const { label, total, speed } = replay;
  return (
    <View role="status" style={[shared.navRow, shared.navRowAttention]}>
      <View style={shared.rowText}>
        <Text style={type.bodyStrong}>{t('packetLog.replaying', { label })}</Text>
        <Text style={type.caption}>{t('packetLog.replaying.detail', { count: total.toLocaleString(), speed })}</Text>
      </View>
      <SmallButton label={t('packetLog.stop')} onPress={() => detached('packetLog.stopReplay', stopReplay())} />
    </View>
  );
}
