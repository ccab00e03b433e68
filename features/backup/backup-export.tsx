/*
 * Lets the operator choose sections of a backup and save them to a folder or send them to another
 * app. Both ways go through one starter, which clears the last outcome and hands the work to the
 * page's shared runner, so that only one backup action goes on at a time. Each way then reports
 * its own success or failure in a banner, and anything thrown on the way ends in the same banner.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { Text } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import type { BackupSections } from '../../storage';
import {
  formatBytes,
  GroupBody,
  type OneAction,
  SettingsGroup,
  StatusBanner,
  ToggleRow,
  useTheme,
  WideButton,
} from '../../ui';
import { type BackupAction, backupFileName, canShareBackup, saveBackupToFolder, shareBackup } from './backup-files';

/**
 * The section is the key in the backup, the other word the one in the catalogue. They differ for
 * messages, whose texts are under "backup.conversations".
 */
const SECTIONS = [
  { section: 'settings', words: 'settings' },
  { section: 'messages', words: 'conversations' },
  { section: 'blocked', words: 'blocked' },
  { section: 'coverage', words: 'coverage' },
] as const;

/**
 * Required makes the compiler ask for a value here when the backup gains an optional section.
 */
const EVERYTHING: Required<BackupSections> = { settings: true, messages: true, blocked: true, coverage: true };

interface Outcome {
  readonly tone: 'ok' | 'error';
  readonly title: string;
  readonly detail: string;
}

export function BackupExport({ busy, run }: OneAction<BackupAction>) {
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const exportBackup = useEngineValue((engine) => engine.exportBackup);
  const callsign = useEngineValue(({ config }) => config.callsign);
  const [sections, setSections] = useState(EVERYTHING);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  // Passed as a function, so React asks once, when the component mounts, and not at each render.
  const [canShare] = useState(canShareBackup);
  // With every section off, both buttons are disabled: there would be nothing to write.
  const isNothingChosen = Object.values(sections).every((on) => !on);

  const succeeded = (title: string, detail: string) => setOutcome({ tone: 'ok', title, detail });
  const failed = (title: string, detail: string) => setOutcome({ tone: 'error', title, detail });

  async function save() {
    const { canceled, error, fileName, folder, bytes, downloaded } = await saveBackupToFolder(
      () => exportBackup(sections),
      backupFileName(timeOfDay(), callsign),
    );
    // No banner for a cancelled dialog. The earlier one is already gone, as the starter cleared
    // it.
    if (canceled) return;
    if (error !== null) return failed(t('backup.writeFailed'), error);
    const name = fileName ?? '';
    const size = formatBytes(bytes);
    // A download has no folder that could be named, so its detail is the size alone.
    if (downloaded) return succeeded(t('backup.downloaded', { name }), size);
    succeeded(t('backup.saved', { name }), `${folder ?? t('backup.chosenFolder')} · ${size}`);
  }

  async function share() {
    const name = backupFileName(timeOfDay(), callsign);
    // Unlike saving, sharing needs the finished backup before its dialog can open, so the export
    // runs first.
    const { shared, downloaded, error, bytes } = await shareBackup(await exportBackup(sections), name);
    if (error !== null) return failed(t('backup.sendFailed'), error);
    // When it was neither shared, downloaded nor failed, nothing is said.
    if (shared || downloaded) {
      succeeded(t(downloaded ? 'backup.downloaded' : 'backup.sent', { name }), formatBytes(bytes));
    }
  }

  function start(action: 'save' | 'share', work: () => Promise<void>) {
    setOutcome(null);
    // The failure is caught inside the work, so the runner gets a promise that settles normally
    // even when the export throws.
    void run(action, () => work().catch((error: Error) => failed(t('backup.exportFailed'), error.message)));
  }

  return (
    <SettingsGroup title={t('backup.section.export')} detail={t('backup.plainJson')}>
      {SECTIONS.map(({ section, words }) => (
        <ToggleRow
          key={section}
          title={t(`backup.${words}`)}
          detail={t(`backup.${words}.detail`)}
          value={sections[section]}
          onChange={(on) => setSections({ ...sections, [section]: on })}
        />
      ))}
      <GroupBody>
        <WideButton
          label={t('backup.saveToFolder')}
          busy={busy === 'save'}
          disabled={busy !== null || isNothingChosen}
          onPress={() => start('save', save)}
        />
        {canShare && (
          <WideButton
            label={t('backup.sendToApp')}
            busy={busy === 'share'}
            disabled={busy !== null || isNothingChosen}
            onPress={() => start('share', share)}
          />
        )}
        {outcome && (
          <StatusBanner tone={outcome.tone} title={outcome.title} onClose={() => setOutcome(null)}>
            <Text style={type.caption}>{outcome.detail}</Text>
          </StatusBanner>
        )}
        <WideButton label={t('backup.packetLogExport')} onPress={() => router.push('/settings/packetlog')} />
      </GroupBody>
    </SettingsGroup>
  );
}
