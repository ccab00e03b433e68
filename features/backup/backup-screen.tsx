import { ScrollView } from 'react-native';
import { useT } from '../../foundation/i18n-provider';
import { LearnMore, SettingsPage, useOneAction, useShared } from '../../ui';
import { BackupExport } from './backup-export';
import type { BackupAction } from './backup-files';
import { BackupImport } from './backup-import';

/** Writes the station's data into a file, and takes them from one. */
export function BackupScreen() {
  const shared = useShared();
  const t = useT();
  const action = useOneAction<BackupAction>();
  return (
    <SettingsPage title={t('backup.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <BackupExport {...action} />
        <BackupImport {...action} />
        <LearnMore slug="backup-and-restore" placement="settings-backup" />
      </ScrollView>
    </SettingsPage>
  );
}
