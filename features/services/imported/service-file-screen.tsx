/*
 * Shows the service directory and lets the operator save or share it as a file, with the import
 * card below. The screen owns what its parts have in common: one action runner, whose busy value
 * disables the buttons of both cards, and one note, which export and import set and only the
 * export card draws. Export takes the services from the engine's registry and hands them to the
 * file functions, then turns their result into a note.
 */
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { formatBytes } from '../../../foundation/file-kinds';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import {
  appVersion,
  GroupBody,
  LearnMore,
  type OneAction,
  SettingsGroup,
  SettingsPage,
  StatusBanner,
  useOneAction,
  useShared,
  useTheme,
  WideButton,
} from '../../../ui';
import type { ManifestIssue } from '../manifest';
import { canShareServices, saveServicesToFolder, serviceFileName, shareServices } from './service-files';
import type { ServiceFileAction, ServiceFileNote } from './service-import';
import { FileIssues, ServiceImport } from './service-import-card';

/**
 * Of nine issues in the engine, the first six are shown.
 */
const MOST_STORED_ISSUES = 6;

/** The whole service directory as a file: to hand on, to change and to take back. */
export function ServiceDirectoryScreen() {
  const shared = useShared();
  const t = useT();
  const action = useOneAction<ServiceFileAction>();
  // Held up here because ServiceImport sets it while Export shows it. There is one at a time, so a
  // new note replaces the old.
  const [note, setNote] = useState<ServiceFileNote | null>(null);
  return (
    <SettingsPage title={t('serviceFile.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <Directory />
        <Export action={action} note={note} onNote={setNote} />
        <ServiceImport action={action} onNote={setNote} />
        <LearnMore slug="aprs-services" placement="settings-service-directory" />
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * The count covers the whole registry, while the caption below it speaks only of the operator's
 * own services. Issues are shown independently of both, so they appear also when there are no own
 * services.
 */
function Directory() {
  const { type } = useTheme();
  const t = useT();
  const count = useEngineValue(({ registry }) => registry.all.length);
  const own = useEngineValue(({ userServices }) => userServices.length);
  const issues: readonly ManifestIssue[] = useEngineValue(({ serviceIssues }) => serviceIssues);
  return (
    <SettingsGroup detail={t('serviceFile.intro')}>
      <GroupBody>
        <View>
          <Text style={type.bodyStrong}>{t('serviceFile.count', { count })}</Text>
          <Text style={type.caption}>
            {own === 0 ? t('serviceFile.allStock') : t('serviceFile.importedByYou', { count: own })}
          </Text>
        </View>
        {issues.length > 0 && (
          <FileIssues
            title={t('serviceFile.issues')}
            detail={t('serviceFile.issues.detail')}
            issues={issues.slice(0, MOST_STORED_ISSUES)}
          />
        )}
      </GroupBody>
    </SettingsGroup>
  );
}

interface ExportProps {
  readonly action: OneAction<ServiceFileAction>;
  readonly note: ServiceFileNote | null;
  readonly onNote: (note: ServiceFileNote | null) => void;
}

function Export({ action: { busy, run }, note, onNote }: ExportProps) {
  const { type } = useTheme();
  const t = useT();
  const services = useEngineValue(({ registry }) => registry.all);
  // The function itself is passed, so React calls it for the first render only and the answer
  // holds while the card is mounted.
  const [canShare] = useState(canShareServices);
  // A function rather than a value, so that the time is taken when a button is pressed and not
  // when the card was drawn.
  const written = () => ({ now: timeOfDay(), appVersion: appVersion() });

  // Clears the old note first, so that what stands there afterwards belongs to this action. A null
  // from the work leaves the banner away, and a thrown error becomes a note instead of rejecting
  // the promise given to run.
  async function reporting(work: () => Promise<ServiceFileNote | null>) {
    onNote(null);
    try {
      onNote(await work());
    } catch (error) {
      onNote({ tone: 'error', title: t('serviceFile.note.exportFailed'), detail: (error as Error).message });
    }
  }

  async function save(): Promise<ServiceFileNote | null> {
    // The outcomes are told apart in order: canceled, failed, downloaded, saved to a folder. The
    // size and the file name are used only once the first two are ruled out.
    const { canceled, error, fileName, folder, bytes, downloaded } = await saveServicesToFolder(services, written());
    if (canceled) return null;
    if (error !== null) return { tone: 'error', title: t('serviceFile.note.writeFailed'), detail: error };
    const size = formatBytes(bytes);
    const file = fileName ?? '';
    if (downloaded) return { tone: 'ok', title: t('serviceFile.note.downloaded', { file }), detail: size };
    // A download ends above with the size alone, as it has no folder to name. Here the folder
    // comes first, or a general phrase when its name isn't known.
    const detail = `${folder ?? t('serviceFile.note.chosenFolder')} · ${size}`;
    return { tone: 'ok', title: t('serviceFile.note.saved', { file }), detail };
  }

  async function share(): Promise<ServiceFileNote | null> {
    // Taken once, because the file name in the note is worked out again from this time. A second
    // reading just after midnight UTC would name a different day than the file that was shared.
    const writing = written();
    const { shared, downloaded, error, bytes } = await shareServices(services, writing);
    if (error !== null) return { tone: 'error', title: t('serviceFile.note.sendFailed'), detail: error };
    // Neither shared nor downloaded, and no error either: there is nothing to report, so no note
    // appears.
    if (!shared && !downloaded) return null;
    const file = serviceFileName(writing.now);
    const title = t(downloaded ? 'serviceFile.note.downloaded' : 'serviceFile.note.sent', { file });
    return { tone: 'ok', title, detail: formatBytes(bytes) };
  }

  // Only the button of the running action shows as busy, but both are disabled during any action,
  // including those of the import card.
  return (
    <SettingsGroup title={t('serviceFile.export')} detail={t('serviceFile.export.note')}>
      <GroupBody>
        <WideButton
          label={t('serviceFile.save')}
          busy={busy === 'save'}
          disabled={busy !== null}
          onPress={() => void run('save', () => reporting(save))}
        />
        {canShare && (
          <WideButton
            label={t('serviceFile.share')}
            busy={busy === 'share'}
            disabled={busy !== null}
            onPress={() => void run('share', () => reporting(share))}
          />
        )}
        {note && (
          <StatusBanner tone={note.tone} title={note.title} onClose={() => onNote(null)}>
            <Text style={type.caption}>{note.detail}</Text>
          </StatusBanner>
        )}
      </GroupBody>
    </SettingsGroup>
  );
}
