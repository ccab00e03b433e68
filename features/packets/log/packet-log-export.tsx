/*
 * Saves the packet log as a file and shows the outcome banner for the whole page. A press runs
 * save as the page's one action; the engine produces the log in pieces, and the writer passes them
 * on to the folder that was picked. The size above the button comes from the shared stats, which
 * also decide whether there is anything to save.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { formatBytes, GroupBody, SettingsGroup, StatusBanner, useTheme, WideButton } from '../../../ui';
import { captureFileName } from './capture-file-name';
import { packetsLine } from './capture-texts';
import { writeCaptureToFolder } from './packet-capture';
import type { Outcome, PacketLogTools } from './packet-log-tools';

interface ExportProps extends PacketLogTools {
  readonly outcome: Outcome | null;
}

/** Writes the whole log into a file. What any action of the page has led to is told here. */
export function PacketLogExport({ busy, run, stats, tell, outcome }: ExportProps) {
  const { type } = useTheme();
  const t = useT();
  const exportPacketLog = useEngineValue((engine) => engine.exportPacketLog);
  const callsign = useEngineValue(({ config }) => config.callsign);

  async function save() {
    const proposed = captureFileName(timeOfDay(), callsign);
    // Filled in by the producer below, because the result of the writer tells of the file and not
    // of the number of packets.
    let written = 0;
    const saved = await writeCaptureToFolder(proposed, async (write) => {
      written = (await exportPacketLog(write)).count;
    });
    // Backing out of the folder picker is no failure, so nothing is told.
    if (saved.canceled) return;
    // Failures of the writer come back as a value. What is thrown instead reaches the catch in
    // onExport and gets another title.
    if (saved.error !== null) return tell({ tone: 'error', title: t('packetLog.writeFailed'), detail: saved.error });
    // The file may have been given another name than the proposed one, and the banner has to show
    // the real one.
    const name = saved.fileName ?? proposed;
    const count = written.toLocaleString();
    const folder = saved.folder ?? t('packetLog.chosenFolder');
    tell(
      saved.downloaded
        ? {
            tone: 'ok',
            title: t('packetLog.downloaded', { name }),
            detail: t('packetLog.downloaded.detail', { count }),
          }
        : { tone: 'ok', title: t('packetLog.wrote', { name }), detail: t('packetLog.wrote.detail', { count, folder }) },
    );
  }

  function onExport() {
    // Takes the last outcome away first, so that it can't be mistaken for the result of this
    // press.
    tell(null);
    const failed = (error: Error) => tell({ tone: 'error', title: t('packetLog.exportFailed'), detail: error.message });
    void run('export', () => save().catch(failed));
  }

  return (
    <SettingsGroup title={t('packetLog.section.export')} detail={t('packetLog.export.note')}>
      <GroupBody>
        <Size stats={stats} />
        <WideButton
          label={t('packetLog.save')}
          busy={busy === 'export'}
          disabled={busy !== null || !stats?.count}
          onPress={onExport}
        />
        {outcome && (
          <StatusBanner tone={outcome.tone} title={outcome.title} onClose={() => tell(null)}>
            {outcome.detail && <Text style={type.caption}>{outcome.detail}</Text>}
          </StatusBanner>
        )}
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * Missing stats and a count of 0 both end in the short text: the first says that counting goes on,
 * the second that nothing was recorded. The span is left out when either end of the log is
 * unknown.
 */
function Size({ stats }: Pick<PacketLogTools, 'stats'>) {
  const { type } = useTheme();
  const t = useT();
  if (!stats?.count) {
    return <Text style={type.caption}>{t(stats ? 'packetLog.nothingRecorded' : 'packetLog.counting')}</Text>;
  }
  const { count, firstAt, lastAt, estimatedBytes } = stats;
  return (
    <View>
      <Text style={type.bodyStrong}>
        {packetsLine(count, firstAt === null || lastAt === null ? null : lastAt - firstAt, t)}
      </Text>
      <Text style={type.caption}>{t('packetLog.asFile', { size: formatBytes(estimatedBytes) })}</Text>
    </View>
  );
}
