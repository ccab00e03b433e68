/*
 * Lets the operator pick a service file, shows what importing it would change, and then applies it
 * or resets the own services. The picked file is kept in state, and the plan is derived from its
 * bundle and the engine's current own services. A file without a bundle shows its issues where the
 * plan would be. All three actions go through the runner shared with the export card; failures
 * appear in this card, while successes go out through onNote.
 */
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, GroupBody, makeStyles, type OneAction, SettingsGroup, useTheme, WideButton } from '../../../ui';
import type { ManifestIssue, ServiceManifest } from '../manifest';
import type { ServiceBundleSummary } from './service-bundle';
import { type PickedServices, pickServices } from './service-files';
import {
  changesNothing,
  describeApplied,
  issueLine,
  planImport,
  type ServiceFileAction,
  type ServiceFileNote,
  type ServiceImportPlan,
} from './service-import';

/**
 * Only this variant goes into state, so a file held there has its content for certain.
 */
type ReadFile = Extract<PickedServices, { kind: 'read' }>;

interface ServiceImportProps {
  readonly action: OneAction<ServiceFileAction>;
  readonly onNote: (note: ServiceFileNote | null) => void;
}

const MOST_ISSUES = 10;

/** Takes services from a file, after showing what that would change, and gives them up again. */
export function ServiceImport({ action: { busy, run }, onNote }: ServiceImportProps) {
  const styles = useStyles();
  const t = useT();
  const userServices = useEngineValue((engine) => engine.userServices);
  const importServices = useEngineValue((engine) => engine.importServices);
  const resetServices = useEngineValue((engine) => engine.resetServices);
  const [file, setFile] = useState<ReadFile | null>(null);
  const [error, setError] = useState<string | null>(null);
  // Undefined before a file is picked and null for a refused one; neither gives a plan.
  const bundle = file?.content.bundle;
  // The own services belong to the dependencies because the plan lists which of them would go.
  // Without them it would still show the state from before an import or a reset.
  const plan = useMemo(() => (bundle ? planImport(bundle.services, userServices) : null), [bundle, userServices]);

  // Canceling keeps the file picked earlier, together with its plan, although the old error and
  // note are cleared by then. A file that can't be read sets the error and leaves the earlier one
  // in place too.
  async function pick() {
    setError(null);
    onNote(null);
    const picked = await pickServices();
    if (picked.kind === 'unreadable') setError(picked.error);
    // A refused file is kept as well, since its issues are drawn from this state.
    if (picked.kind === 'read') setFile(picked);
  }

  // Takes the plan as an argument, so what is applied is the plan that was on screen when the
  // button was pressed.
  async function apply(planned: ServiceImportPlan) {
    setError(null);
    try {
      // Only the overrides are handed over. Services that equal their built-in ones are left out
      // and so don't become the operator's own.
      await importServices(planned.overrides);
      onNote({ tone: 'ok', title: t('serviceFile.note.updated'), detail: describeApplied(planned) });
      // Reached only on success. When importServices throws, the file and its plan stay beside the
      // error, and the button can be pressed again.
      setFile(null);
    } catch (failure) {
      setError((failure as Error).message);
    }
  }

  async function reset() {
    setError(null);
    onNote(null);
    try {
      await resetServices();
      // The picked file goes too, but only after the reset has worked; a failure leaves it and
      // shows the error.
      setFile(null);
      onNote({ tone: 'ok', title: t('serviceFile.note.reset'), detail: t('serviceFile.note.reset.detail') });
    } catch (failure) {
      setError((failure as Error).message);
    }
  }

  // The refusal and the plan exclude each other: one needs a file without a bundle, the other
  // exists only with one. An import that would change nothing keeps its button disabled, so apply
  // isn't started for it.
  return (
    <>
      <SettingsGroup title={t('serviceFile.import')}>
        <GroupBody>
          <WideButton
            label={t('serviceFile.choose')}
            busy={busy === 'pick'}
            disabled={busy !== null}
            onPress={() => void run('pick', pick)}
          />
          {error !== null && (
            <Text role="alert" style={styles.failure}>
              {error}
            </Text>
          )}
          {file && !bundle && <Refused issues={file.content.issues} />}
          {file?.content.summary && plan && (
            <>
              <FileFacts fileName={file.fileName} summary={file.content.summary} />
              <Plan plan={plan} />
              <WideButton
                label={t('serviceFile.importButton')}
                busy={busy === 'import'}
                disabled={busy !== null || changesNothing(plan)}
                onPress={() => void run('import', () => apply(plan))}
              />
            </>
          )}
        </GroupBody>
      </SettingsGroup>
      <OwnServices services={userServices} busy={busy} onReset={() => void run('reset', reset)} />
    </>
  );
}

function Refused({ issues }: { readonly issues: readonly ManifestIssue[] }) {
  const { type } = useTheme();
  const t = useT();
  // With 14 issues, ten are listed and a line below counts the other four. With ten or fewer this
  // is zero or negative, and the line is left out.
  const more = issues.length - MOST_ISSUES;
  return (
    <>
      <FileIssues
        title={t('serviceFile.refused')}
        detail={t('serviceFile.refused.detail')}
        issues={issues.slice(0, MOST_ISSUES)}
      />
      {more > 0 && <Text style={type.caption}>{t('serviceFile.moreIssues', { count: more })}</Text>}
    </>
  );
}

/**
 * Used for a picked file as well as for the issues that the engine holds. Everything given is
 * drawn, so the caller has to cut a long list first.
 */
interface FileIssuesProps {
  readonly title: string;
  readonly detail: string;
  readonly issues: readonly ManifestIssue[];
}

/** What is wrong with a file, and where in it. */
export function FileIssues({ title, detail, issues }: FileIssuesProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View role="alert" style={styles.lines}>
      <Text style={styles.failure}>{title}</Text>
      <Text style={type.caption}>{detail}</Text>
      {issues.map((issue) => (
        <Text key={issueLine(issue)} selectable style={type.data}>
          {issueLine(issue)}
        </Text>
      ))}
    </View>
  );
}

interface FileFactsProps {
  readonly fileName: string | null;
  readonly summary: ServiceBundleSummary;
}

function FileFacts({ fileName, summary: { services, commands, exportedAt } }: FileFactsProps) {
  const { type } = useTheme();
  const t = useT();
  // A missing export time leaves false here, which the filter drops before joining, so no
  // separator is left over. The time comes from the summary, where a missing one is null; the
  // bundle has 0 instead, which would read as an age counted from 1970.
  const facts = [
    t('serviceFile.count', { count: services }),
    t('services.commandCount', { count: commands }),
    exportedAt !== null && t('serviceFile.exportedAge', { age: relativeAgePhrase(exportedAt) }),
  ];
  return (
    <View>
      <Text style={type.bodyStrong}>{fileName ?? t('serviceFile.selectedFile')}</Text>
      <Text style={type.caption}>{facts.filter(Boolean).join(' · ')}</Text>
    </View>
  );
}

function Plan({ plan }: { readonly plan: ServiceImportPlan }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { added, changed, removed, unchanged, warnings } = plan;
  // Nothing is lost by leaving out the warnings here: a service that drops a built-in command
  // differs from the built-in one, counts as changed and so doesn't get this far.
  if (changesNothing(plan)) return <Text style={type.secondary}>{t('serviceFile.plan.nothing')}</Text>;
  // Services that would go are named one by one in the failure style, whereas unchanged ones are
  // only counted.
  return (
    <View style={styles.lines}>
      {added.length > 0 && <Ids label={t('serviceFile.plan.new', { count: added.length })} ids={added} />}
      {changed.length > 0 && <Ids label={t('serviceFile.plan.changed', { count: changed.length })} ids={changed} />}
      {removed.length > 0 && (
        <Text style={styles.failure}>
          {t('serviceFile.plan.removed', { count: removed.length, list: removed.join(', ') })}
        </Text>
      )}
      {unchanged.length > 0 && (
        <Text style={type.secondary}>{t('serviceFile.plan.unchanged', { count: unchanged.length })}</Text>
      )}
      {warnings.map((warning) => (
        <Text key={warning} style={styles.warning}>
          {warning}
        </Text>
      ))}
    </View>
  );
}

function Ids({ label, ids }: { readonly label: string; readonly ids: readonly string[] }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <Text style={type.body}>
      <Text style={styles.strong}>{label}</Text>
      {t('serviceFile.plan.sep')}
      {ids.join(', ')}
    </Text>
  );
}

interface OwnServicesProps {
  readonly services: readonly ServiceManifest[];
  readonly busy: ServiceFileAction | null;
  readonly onReset: () => void;
}

function OwnServices({ services, busy, onReset }: OwnServicesProps) {
  const { type } = useTheme();
  const t = useT();
  // loadUserServices gives an empty list with issues for a stored text that it can't read. The
  // section has to stay in that case, because it holds the reset button; going by the empty list
  // alone would hide it.
  const unreadable = useEngineValue(({ serviceIssues }) => serviceIssues.length > 0);
  if (services.length === 0 && !unreadable) {
    return (
      <SettingsGroup>
        <GroupBody>
          <Text style={type.caption}>{t('serviceFile.yoursNote')}</Text>
        </GroupBody>
      </SettingsGroup>
    );
  }
  return (
    <SettingsGroup title={t('serviceFile.yours')} detail={t('serviceFile.yoursNote')}>
      {services.map(({ id, name, callsign, commands }) => (
        <GroupBody key={id}>
          <View>
            <Text style={type.bodyStrong}>{name}</Text>
            <Text style={type.caption}>
              {callsign} · {t('services.commandCount', { count: commands.length })}
            </Text>
          </View>
        </GroupBody>
      ))}
      <GroupBody>
        <WideButton
          label={t('serviceFile.reset')}
          tone="danger"
          busy={busy === 'reset'}
          disabled={busy !== null}
          onPress={onReset}
        />
        <Text style={type.caption}>{t('serviceFile.reset.note')}</Text>
      </GroupBody>
    </SettingsGroup>
  );
}

const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  lines: { gap: 4 },
  failure: { ...type.bodyStrong, color: stateColors.failed },
  warning: { ...type.secondary, color: colors.brand700 },
  strong: { fontFamily: fonts.bodySemi },
}));
