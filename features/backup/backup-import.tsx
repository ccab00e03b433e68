/*
 * Takes a backup file from choice to use: the picked file is read and summed up, the operator
 * chooses to merge or to replace, and the engine applies it. Replacing on a station in use first
 * demands a saved copy of what is here now, and any step that is declined or fails leaves
 * everything as it was. The chosen file drives the page: its options and the button to apply it
 * show only while a readable one is held, and success puts the report in its place.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import type { BackupFile, BackupImportResult, BackupIssue, BackupSummary } from '../../storage';
import {
  ChoiceRow,
  confirmDialog,
  GroupBody,
  goBack,
  makeStyles,
  type OneAction,
  onComputer,
  SettingsGroup,
  StatusBanner,
  ToggleRow,
  useClock,
  useTheme,
  WideButton,
} from '../../ui';
import { type BackupAction, backupFileName, type PickedBackup, pickBackup, saveBackupToFolder } from './backup-files';
import { contentLine, issueLine, originLine, reportLines, skippedLines } from './import-texts';

type Mode = 'merge' | 'restore';
type ChosenFile = Extract<PickedBackup, { kind: 'read' }>;

interface Applied {
  /**
   * Kept with the report, so the banner names what was done and not what is selected now.
   */
  readonly mode: Mode;
  readonly report: BackupImportResult;
}

interface BackupImportProps extends OneAction<BackupAction> {
  /** Nothing is here yet that a backup could be merged with, or replace. */
  readonly isFirst?: boolean;
}

export function BackupImport({ busy, run, isFirst = false }: BackupImportProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const applyBackup = useEngineValue((engine) => engine.applyBackup);
  const exportBackup = useEngineValue((engine) => engine.exportBackup);
  const callsign = useEngineValue(({ config }) => config.callsign);
  const [chosen, setChosen] = useState<ChosenFile | null>(null);
  // On a first start there is nothing to merge with, and the choice of mode isn't shown, so it
  // stays at restore.
  const [mode, setMode] = useState<Mode>(isFirst ? 'restore' : 'merge');
  const [includeDevice, setIncludeDevice] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [applied, setApplied] = useState<Applied | null>(null);

  async function pick() {
    setError(null);
    setApplied(null);
    const picked = await pickBackup();
    if (picked.kind === 'unreadable') setError(picked.error);
    // A cancelled or unreadable pick leaves the file chosen before in place.
    if (picked.kind !== 'read') return;
    setChosen(picked);
    // Consent to take over device data holds for one file only, so another file starts without it.
    setIncludeDevice(false);
  }

  /** False where the operator thinks better of it, or what is here now could not be saved. */
  async function mayReplace(): Promise<boolean> {
    // Leaves the other sections out, since only the number of messages is wanted. A backup without
    // messages counts as 0.
    const countMessages = async () =>
      (await exportBackup({ settings: false, blocked: false, coverage: false })).messages?.length ?? 0;
    // First the number for the question. Later it is overwritten with what the saved file really
    // holds.
    let count = await countMessages();
    const sure = await confirmDialog({
      title: t('backup.replace.title'),
      body: t('backup.replace.body', { messages: t('backup.summary.messages', { count }) }),
      cancelText: t('common.cancel'),
      confirmText: t('backup.replace.confirm'),
      destructive: true,
    });
    if (!sure) return false;
    // Made only now: messages may have come since the question was asked.
    const make = async () => {
      const backup = await exportBackup();
      // This is the number to compare with at the end. With 120 in the file and 121 by then, a
      // message came in the meantime, so a second file is saved before anything is replaced.
      count = backup.messages?.length ?? 0;
      return backup;
    };
    const save = async () => {
      const saved = await saveBackupToFolder(make, backupFileName(timeOfDay(), callsign));
      setError(saved.error);
      // Null stands for cancelled and for failed alike. The error set just before tells them apart
      // for the operator, as it is null after a cancel.
      return saved.canceled || saved.error !== null ? null : saved;
    };
    const saved = await save();
    if (saved === null) return false;
    // Only a download needs the question below. A file written to a folder has reported its own
    // success.
    if (!saved.downloaded) return true;
    // Browsers don't tell a page that a download was forbidden, or cancelled when they asked where to save it.
    const isSaved = await confirmDialog({
      title: t('backup.replace.saved', { name: saved.fileName ?? '' }),
      body: t('backup.replace.saved.body'),
      cancelText: t('common.cancel'),
      confirmText: t('backup.replace.saved.confirm'),
      destructive: true,
    });
    // Declining here stops the replacing, though a file may have been saved.
    if (!isSaved) return false;
    // Since that file was made, too.
    return count === (await countMessages()) || (await save()) !== null;
  }

  async function apply(file: BackupFile, hasDeviceData: boolean) {
    setError(null);
    try {
      // The safety copy must be settled before the engine is asked, because restoring replaces
      // what it would contain. On a refusal the chosen file stays, so the operator can try again.
      if (mode === 'restore' && !isFirst && !(await mayReplace())) return;
      // The switch is shown only for a file with device data, so both must hold before any is
      // taken over.
      const report = await applyBackup(file, { mode, includeDevice: includeDevice && hasDeviceData });
      setApplied({ mode, report });
      // Takes away the button together with the file, so the same choice can't be applied twice.
      // After a failure this isn't reached, and the file stays.
      setChosen(null);
    } catch (failure) {
      // Failures of the safety copy that are thrown, not returned, end here too.
      setError((failure as Error).message);
    }
  }

  function label() {
    if (isFirst) return t('backup.restore');
    return t(mode === 'restore' ? 'backup.replaceEverything' : mergeLabel());
  }

  // Undefined until a file is chosen, which is neither a refused file (null) nor a readable one,
  // so none of the parts below appear.
  const content = chosen?.content;
  return (
    <SettingsGroup title={t('backup.section.import')}>
      <GroupBody>
        <WideButton
          label={t('backup.chooseFile')}
          busy={busy === 'pick'}
          disabled={busy !== null}
          onPress={() => void run('pick', pick)}
        />
        {error !== null && (
          <Text role="alert" style={styles.failure}>
            {error}
          </Text>
        )}
        {content?.file === null && <Refused issues={content.issues} />}
        {content?.file && (
          <Content fileName={chosen?.fileName ?? null} summary={content.summary} issues={content.issues} />
        )}
        {applied && (
          <StatusBanner
            tone="ok"
            title={t(applied.mode === 'restore' ? 'backup.restored' : 'backup.merged')}
            onClose={() => setApplied(null)}
          >
            <Lines lines={reportLines(applied.report, t)} style={type.caption} />
          </StatusBanner>
        )}
        {applied && isFirst && <WideButton tone="main" label={t('common.continue')} onPress={goBack} />}
      </GroupBody>
      {content?.file && !isFirst && (
        <ChoiceRow
          title={t('backup.howToApply')}
          detail={t(`backup.${mode}.detail`)}
          value={mode}
          options={[
            { value: 'merge', label: t('backup.merge') },
            { value: 'restore', label: t('backup.restore') },
          ]}
          onChange={setMode}
        />
      )}
      {content?.summary?.hasDeviceData && (
        <ToggleRow
          title={t('backup.includeDevice')}
          detail={t('backup.includeDevice.detail')}
          tone={includeDevice ? 'warning' : 'normal'}
          value={includeDevice}
          onChange={setIncludeDevice}
        />
      )}
      {content?.file && (
        <GroupBody>
          {!isFirst && <Consequences mode={mode} includesDevice={includeDevice} />}
          <WideButton
            label={label()}
            tone={isFirst ? 'main' : mode === 'restore' ? 'danger' : 'normal'}
            busy={busy === 'import'}
            disabled={busy !== null}
            onPress={() => void run('import', () => apply(content.file, content.summary.hasDeviceData))}
          />
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

function mergeLabel() {
  return onComputer() ? 'backup.mergeInto.computer' : 'backup.mergeInto';
}

/** A file that isn't a backup of this app, or of a version that it doesn't know yet. */
function Refused({ issues }: { readonly issues: readonly BackupIssue[] }) {
  // The issues are the reasons for the refusal, one to a line. The alert role has screen readers
  // announce them when they appear.
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <View role="alert" style={styles.lines}>
      <Text style={styles.failure}>{t('backup.cannotImport')}</Text>
      <Lines lines={issues.map(issueLine)} style={type.caption} />
    </View>
  );
}

interface ContentProps {
  readonly fileName: string | null;
  readonly summary: BackupSummary;
  readonly issues: readonly BackupIssue[];
}

function Content({ fileName, summary, issues }: ContentProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The line about the file's origin is worded with the operator's clock setting.
  const { clock } = useClock();
  return (
    <View style={styles.lines}>
      <Text style={type.bodyStrong}>{fileName ?? t('backup.selectedFile')}</Text>
      <Lines
        lines={[originLine(summary, clock, t), contentLine(summary, t), ...skippedLines(issues, t)]}
        style={type.caption}
      />
    </View>
  );
}

/** What whoever applies the file should know before. */
function Consequences({ mode, includesDevice }: { readonly mode: Mode; readonly includesDevice: boolean }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // A callsign of blanks counts as none, and the remark about sharing one is then left out. That
  // remark is joined straight to the text before it, so any space between them has to come from
  // the texts themselves.
  const hasCallsign = useEngineValue(({ config }) => config.callsign.trim() !== '');
  const sharedCallsign = onComputer() ? 'backup.ownCallsign.computer' : 'backup.ownCallsign';
  const forDevice = onComputer() ? 'backup.deviceWarning.computer' : 'backup.deviceWarning';
  return (
    <View style={styles.lines}>
      <Text style={type.caption}>
        {t(mode === 'restore' ? 'backup.restore.warning' : 'backup.merge.safe') +
          (hasCallsign ? t(sharedCallsign) : '')}
      </Text>
      {includesDevice && <Text style={styles.failure}>{t(forDevice)}</Text>}
    </View>
  );
}

interface LinesProps {
  readonly lines: readonly string[];
  readonly style: object;
}

function Lines({ lines, style }: LinesProps) {
  // One text with line breaks, so the lines need no keys and equal ones do no harm.
  return <Text style={style}>{lines.join('\n')}</Text>;
}

/**
 * A failure differs from a caption by its colour alone, which comes from the theme.
 */
const useStyles = makeStyles(({ stateColors, type }) => ({
  lines: { gap: 2 },
  failure: { ...type.caption, color: stateColors.failed },
}));
