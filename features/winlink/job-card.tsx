/*
 * Draws two cards from the desk's state: one for the current job and one for a message left open
 * at Winlink. Each renders nothing when it has no subject. The job card picks its lines by the
 * job's status and calls the service to stop or dismiss it; the draft card sends the command that
 * finishes the message. Neither keeps state of its own.
 */
import { Text, View } from 'react-native';
import { detached } from '../../foundation/detached';
import { type Translate, useT } from '../../foundation/locale/i18n-provider';
import { bringIntoSight } from '../../native/into-sight';
import type { Message } from '../../storage';
import { makeStyles, useTheme } from '../../ui';
import { CommandPreview } from '../delivery/command-preview';
import { SendStatus } from '../delivery/send-status';
import { CommandButton } from '../services/command-button';
import { MarkedCard } from './marked-card';
import { BUTTON_ROW, SmallButton } from './small-button';
import type { DeskProps } from './use-winlink-desk';
import { isRunning, type WinlinkJob } from './winlink-job';

/** How far a message has come that takes several steps. */
export function JobCard({ desk: { run, service, messages } }: DeskProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { job } = run;
  if (!job) return null;
  const { status, steps, index } = job;
  // The index may reach the number of steps once the last line is out, so the progress text caps
  // it: with 3 steps, index 0 reads as step 1 and index 3 still as step 3, not 4.
  const total = steps.length;
  // The title is keyed by the job's id, so a new job mounts a new title and its ref brings the
  // card into sight again.
  return (
    <MarkedCard>
      <Text key={job.id} ref={bringIntoSight} style={type.bodyStrong}>
        {titleOf(job, t)}
      </Text>
      {status === 'running' && (
        <Text style={type.body}>{t('winlink.job.progress', { step: Math.min(index + 1, total), total })}</Text>
      )}
      {status === 'login' && <Text style={type.body}>{t('winlink.job.login')}</Text>}
      {status === 'done' && (
        <Text style={styles.done}>
          {t(job.kind === 'accept-list' ? 'winlink.job.doneAcceptList' : 'winlink.job.done')}
        </Text>
      )}
      {status === 'failed' && (
        <Text selectable style={styles.failed}>
          {t('winlink.job.failed', { reason: reasonOf(job, t) })}
        </Text>
      )}
      {status === 'running' && <SendStatus message={newestLine(job, messages)} />}
      <View style={BUTTON_ROW}>
        {isRunning(job) ? (
          <SmallButton label={t('winlink.job.stop')} onPress={() => detached('winlink.stopJob', service.stopJob())} />
        ) : (
          <SmallButton
            label={t('winlink.job.dismiss')}
            onPress={() => detached('winlink.dismissJob', service.dismissJob())}
          />
        )}
      </View>
    </MarkedCard>
  );
}

/**
 * Any kind other than the accept list or a reply is titled as a message to its addressee.
 */
function titleOf({ kind, to }: WinlinkJob, t: Translate): string {
  if (kind === 'accept-list') return t('winlink.job.acceptList');
  return t(kind === 'reply' ? 'winlink.job.reply' : 'winlink.job.message', { to });
}

/**
 * A refusal is shown in the words of the line that came back. Other failures, such as "stopped" or
 * "undelivered", pick a translation by their kind, so a new kind needs a text under `winlink.job`.
 */
function reasonOf({ failure }: WinlinkJob, t: Translate): string {
  if (!failure) return '';
  return failure.kind === 'refused' ? failure.line : t(`winlink.job.${failure.kind}`);
}

/**
 * Relies on messages being ordered oldest first. One sent at the very moment the job started
 * counts; with none since then the result is null.
 */
function newestLine({ startedAt }: WinlinkJob, messages: readonly Message[]): Message | null {
  return messages.findLast(({ direction, createdAt }) => direction === 'out' && createdAt >= startedAt) ?? null;
}

/** A message that was begun and left: Winlink takes whatever comes next for a line of it. */
export function DraftCard({ desk }: DeskProps) {
  const { type } = useTheme();
  const t = useT();
  const { commands, state, draftOpen, address } = desk;
  const { draft, login } = state;
  if (!draft || !draftOpen) return null;
  // This may be the end of an earlier mail, so its time is compared with the draft's below: sent
  // at 4000 for a draft of 5000, it isn't shown.
  const finish = desk.sent('/EX');
  return (
    <MarkedCard>
      <View>
        <Text style={type.bodyStrong}>{t('winlink.draft.title', { to: draft.to })}</Text>
        <Text style={type.body}>{t('winlink.draft.detail')}</Text>
      </View>
      <CommandButton
        tone="main"
        label={t('winlink.draft.send')}
        sending={commands.sending === 'finish'}
        disabled={commands.sending !== null || login.kind === 'challenged' || desk.isAwaited('/EX')}
        onPress={() => commands.send('finish')}
      />
      <CommandPreview addressee={address} text={commands.textOf('finish')} />
      {/* The last mail ended in the same way. */}
      <SendStatus message={finish && finish.createdAt >= draft.at ? finish : null} label="/EX" />
    </MarkedCard>
  );
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  done: { ...type.body, color: stateColors.delivered },
  failed: { ...type.body, color: stateColors.failed },
}));
