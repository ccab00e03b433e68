import type { ReactNode } from 'react';
import { ScrollView } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { LearnMore, SettingsPage, useOneAction, useShared } from '../../ui';
import { BackupExport } from './backup-export';
import type { BackupAction } from './backup-files';
import { BackupImport } from './backup-import';

/** Writes the station's data into a file, and takes them from one. */
export function BackupScreen() {
  const action = useOneAction<BackupAction>();
  return (
    <BackupPage>
      <BackupExport {...action} />
      <BackupImport {...action} />
    </BackupPage>
  );
}

/** For a station that isn't set up yet: it has nothing to save. */
export function FirstBackupScreen() {
  const action = useOneAction<BackupAction>();
  return (
    <BackupPage>
      <BackupImport {...action} isFirst />
    </BackupPage>
  );
}

function BackupPage({ children }: { readonly children: ReactNode }) {
  const shared = useShared();
  const t = useT();
  return (
    <SettingsPage title={t('backup.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        {children}
        <LearnMore slug="backup-and-restore" placement="settings-backup" />
      </ScrollView>
    </SettingsPage>
  );
}
