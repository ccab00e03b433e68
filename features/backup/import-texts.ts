/*
 * Puts what is known of a backup into translated lines: before an import its origin, its content
 * and what would be skipped, afterwards what was done. The callers hand in the translation and the
 * clock format, so nothing here reads the settings. Issues are listed up to the same limit before
 * and after, while their count is given in full.
 */
import { dateShort, relativeAgePhrase } from '../../foundation/locale/format-time';
import type { Translate } from '../../foundation/locale/i18n-provider';
import type { BackupImportResult, BackupIssue, BackupSummary } from '../../storage';

/** Further ones are only counted. */
const MOST_ISSUES = 8;

/**
 * An issue with an empty path is told by its message alone, so that no line starts with a colon.
 */
export function issueLine({ path, message }: BackupIssue): string {
  return path === '' ? message : `${path}: ${message}`;
}

/** From when a backup is, and of which version. */
export function originLine(summary: BackupSummary, clock: (time: number) => string, t: Translate): string {
  const { exportedAt: at, appVersion } = summary;
  // Null alone means unknown; a time of 0 would still be shown as a date.
  const exported =
    at === null
      ? t('backup.noExportDate')
      : t('backup.exported', { age: relativeAgePhrase(at), date: dateShort(at), time: clock(at) });
  return appVersion === null ? exported : `${exported} · ${t('backup.appVersion', { version: appVersion })}`;
}

/**
 * Zeros are told as well, so a section that was left out reads as "0 blocked" instead of going
 * missing.
 */
export function contentLine({ settingKeys, messages, threads, blocked }: BackupSummary, t: Translate): string {
  return [
    t('backup.summary.settings', { count: settingKeys }),
    t('backup.summary.messages', { count: messages }),
    t('backup.summary.threads', { count: threads }),
    t('backup.summary.blocked', { count: blocked }),
  ].join(' · ');
}

/** What of a readable file will be left out. */
export function skippedLines(issues: readonly BackupIssue[], t: Translate): readonly string[] {
  if (issues.length === 0) return [];
  // Twelve issues give the heading, eight lines and a last one for the other 4. With eight or
  // fewer this is zero or negative, and the last line is dropped.
  const more = issues.length - MOST_ISSUES;
  return [
    t('backup.willSkip', { count: issues.length }),
    ...issues.slice(0, MOST_ISSUES).map(issueLine),
    ...(more > 0 ? [t('backup.moreIssues', { count: more })] : []),
  ];
}

/** What has become of a backup that was applied. */
export function reportLines(report: BackupImportResult, t: Translate): readonly string[] {
  const { settingsApplied, settingsSkipped, messagesInserted, messagesSkipped, blockedInserted, issues } = report;
  const { threadsInserted, threadsUpdated } = report;
  // A count of zero leaves `false` in the list, which `joined` filters out. The first part is
  // there even for zero.
  const settings = [
    t('backup.report.settings', { count: settingsApplied }),
    settingsSkipped > 0 && t('backup.report.settingsKept', { count: settingsSkipped }),
  ];
  const messages = [
    t('backup.report.messages', { count: messagesInserted }),
    messagesSkipped > 0 && t('backup.report.messagesSkipped', { count: messagesSkipped }),
    threadsInserted > 0 && t('backup.report.threadsNew', { count: threadsInserted }),
    threadsUpdated > 0 && t('backup.report.threadsUpdated', { count: threadsUpdated }),
  ];
  // Nothing is put between the parts, so any separator has to come with the translated texts.
  const joined = (parts: readonly (string | false)[]) => parts.filter(Boolean).join('');
  // Unlike before the import, issues are listed without their paths and no line counts those
  // beyond the limit; the heading has the total.
  return [
    joined(settings),
    joined(messages),
    t('backup.report.blocked', { count: blockedInserted }),
    ...(issues.length > 0 ? [t('backup.report.skipped', { count: issues.length })] : []),
    ...issues.slice(0, MOST_ISSUES).map(({ message }) => message),
  ];
}
